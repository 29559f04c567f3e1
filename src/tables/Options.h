#pragma once

#include <juce_core/juce_core.h>

#include <array>

/** The choices of parameters and menus. Saved sessions hold positions in these lists: append, never reorder. */
namespace wrenamp
{

inline const juce::StringArray gatePositionNames { "Start", "End" };
inline const juce::StringArray gateDecayNames { "Normal", "Metal" };
inline const juce::StringArray eqModeNames { "Device Tone", "Universal EQ" };
/** Decibels per octave. */
inline const juce::StringArray filterSlopeNames { "6", "12", "18", "24", "48" };
inline const juce::StringArray stereoModeNames { "Mono", "Stereo", "Stereo Space" };

inline const juce::StringArray inputChannelNames { "Left", "Right", "L+R" };
/** What the saved state calls the entries of inputChannelNames. */
inline const juce::StringArray inputChannelKeys { "left", "right", "both" };

inline const juce::StringArray delayDivisionNames { "1/1",  "1/2.", "1/2",  "1/2T",  "1/4.", "1/4",  "1/4T",
                                                    "1/8.", "1/8",  "1/8T", "1/16.", "1/16", "1/16T" };
/** The length of each division in quarter notes. */
inline constexpr std::array<double, 13> delayDivisionQuarters { 4.0,   3.0,       2.0,      4.0 / 3.0, 1.5,
                                                                1.0,   2.0 / 3.0, 0.75,     0.5,       1.0 / 3.0,
                                                                0.375, 0.25,      1.0 / 6.0 };

inline const juce::StringArray effectPlaceNames { "PRE", "POST" };
inline const juce::StringArray reverbTypeNames { "Ambience", "Room", "Hall", "Plate", "Spring", "Modulated" };

inline const juce::StringArray compAttackNames { "Slow", "Med", "Fast" };
inline const juce::StringArray compReleaseNames { "Auto", "Fast", "Slow" };
inline const juce::StringArray compCharacterNames { "Smooth", "Punchy", "Opto", "FET", "Squash" };

inline const juce::StringArray driveModelNames { "TS" };
inline const juce::StringArray filterRangeNames { "Low", "Mid", "High" };

/** The position that a choice parameter's plain value stands for; a value past either end reads the entry there. */
inline int optionIndex (const juce::StringArray& names, float value)
{
    // Clamped before it is rounded: a huge value has no integer.
    return juce::roundToInt (juce::jlimit (0.0f, static_cast<float> (names.size() - 1), value));
}

} // namespace wrenamp
