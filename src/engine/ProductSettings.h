#pragma once

#include "engine/Product.h"

#include <atomic>

namespace wrenamp
{

/** Saves a setting in the edition's file. Returns false, and the old value stays in use, when that fails. */
[[nodiscard]] bool saveSetting (const Product&, const juce::Identifier& key, const juce::var& value);

/** Saves the tuning with this key, or else the edition's first tuning. Returns false when that fails. */
[[nodiscard]] bool setTunerTuning (const Product&, const juce::String& key);

// Cached settings, which are read many times a second. Writing to one of these references changes the setting until the
// program ends, without saving it. The references stay valid until then.

/** The tuner's display: 0 needle, 1 strobe, 2 poly, 3 auto. */
std::atomic<int>& productSettingInt (const Product&);
/** Index into `tunings`. */
std::atomic<int>& productSettingTuning (const Product&);
std::atomic<int>& productSettingReferenceHz (const Product&);
/** The level below which the tuner ignores the input. */
std::atomic<int>& productSettingFloorDb (const Product&);
/** Whether panels draw spectra. */
std::atomic<bool>& cachedSettingsFlag (const Product&);
/** Whether the faceplate glows with the playing. */
std::atomic<bool>& productSettingLitByGuitar (const Product&);

struct TuningNames
{
    juce::String menu, brief;
};

/** Both functions return `fallback` when there is no tuning with this key. */
TuningNames tunerTunings (const juce::String& key, const juce::String& fallback);
juce::String tuningLabel (const juce::String& key, const juce::String& fallback);

} // namespace wrenamp
