#pragma once

#include "engine/Product.h"

#include <atomic>

namespace wrenamp
{

/** Saves a setting in the edition's file. Only once it is saved it counts; false when it could not be. */
[[nodiscard]] bool saveSetting (const Product&, const juce::Identifier& key, const juce::var& value);

/** Chooses and saves the tuning with this key; the edition's first one when it has no such tuning. True when it was
    saved. */
[[nodiscard]] bool setTunerTuning (const Product&, const juce::String& key);

// What is read many times a second is read from the file once. Whoever changes one of these directly changes it for
// this run of the program only. References stay valid until the process ends.

/** The tuner's display: 0 needle, 1 strobe, 2 poly, 3 auto. */
std::atomic<int>& productSettingInt (const Product&);
/** A row of the tuning table. */
std::atomic<int>& productSettingTuning (const Product&);
std::atomic<int>& productSettingReferenceHz (const Product&);
/** The level below which the tuner does not listen. */
std::atomic<int>& productSettingFloorDb (const Product&);
/** Whether panels draw spectra. */
std::atomic<bool>& cachedSettingsFlag (const Product&);
/** Whether the faceplate glows with the playing. */
std::atomic<bool>& productSettingLitByGuitar (const Product&);

/** What a tuning is called. */
struct TuningNames
{
    juce::String menu, brief;
};

/** The fallback stands for a key that no tuning has. */
TuningNames tunerTunings (const juce::String& key, const juce::String& fallback);
juce::String tuningLabel (const juce::String& key, const juce::String& fallback);

} // namespace wrenamp
