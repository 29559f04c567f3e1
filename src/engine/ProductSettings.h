#pragma once

#include "engine/Product.h"

#include <atomic>

namespace wrenamp
{

/** Settings that are read many times a second. They are read from the edition's file once; whoever changes one here
    writes it to the SettingsStore as well. References stay valid until the process ends. */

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

/** Chooses and saves the tuning with this key; the edition's first one when it has no such tuning. */
void setTunerTuning (const Product&, const juce::String& key);
juce::String tuningLabel (const juce::String& key, const juce::String& fallback);

} // namespace wrenamp
