#pragma once

#include <juce_core/juce_core.h>

#include <array>

/** The choices of parameters and menus. Saved sessions hold positions in these lists: append, never reorder. */
namespace wrenamp
{

inline const juce::StringArray gatePositionNames { "Start", "End" };
inline const juce::StringArray gateDecayNames { "Normal", "Metal" };
inline const juce::StringArray eqModeNames { "Device Tone", "Universal EQ" };
struct EqMode
{
    static constexpr int deviceTone = 0, universal = 1;
};

/** Decibels per octave. */
inline const juce::StringArray filterSlopeNames { "6", "12", "18", "24", "48" };

inline const juce::StringArray stereoModeNames { "Mono", "Stereo", "Stereo Space" };
struct StereoMode
{
    static constexpr int mono = 0;
    static constexpr int stereo = 1;      // each input has an amplifier of its own
    static constexpr int stereoSpace = 2; // one amplifier, and effects in stereo
};

inline const juce::StringArray inputChannelNames { "Left", "Right", "L+R" };
/** The keys of the entries of inputChannelNames in saved states. */
inline const juce::StringArray inputChannelKeys { "left", "right", "both" };

struct DelayDivision
{
    const char* name;
    double quarters; // its length in quarter notes
};

inline constexpr DelayDivision delayDivisions[] = {
    { "1/1", 4.0 },     { "1/2.", 3.0 },       { "1/2", 2.0 },         { "1/2T", 4.0 / 3.0 }, { "1/4.", 1.5 },
    { "1/4", 1.0 },     { "1/4T", 2.0 / 3.0 }, { "1/8.", 0.75 },       { "1/8", 0.5 },        { "1/8T", 1.0 / 3.0 },
    { "1/16.", 0.375 }, { "1/16", 0.25 },      { "1/16T", 1.0 / 6.0 },
};

inline const juce::StringArray delayDivisionNames = []
{
    juce::StringArray names;
    for (const auto& division : delayDivisions)
        names.add (division.name);
    return names;
}();

inline const juce::StringArray effectPlaceNames { "PRE", "POST" };
inline constexpr std::array reverbTypes { "Ambience", "Room", "Hall", "Plate", "Spring", "Modulated" };
inline const juce::StringArray reverbTypeNames { reverbTypes.data(), static_cast<int> (reverbTypes.size()) };

inline const juce::StringArray compAttackNames { "Slow", "Med", "Fast" };
inline const juce::StringArray compReleaseNames { "Auto", "Fast", "Slow" };
inline constexpr std::array compCharacters { "Smooth", "Punchy", "Opto", "FET", "Squash" };
inline const juce::StringArray compCharacterNames { compCharacters.data(), static_cast<int> (compCharacters.size()) };

inline const juce::StringArray driveModelNames { "TS" };
inline const juce::StringArray filterRangeNames { "Low", "Mid", "High" };

/** Returns the index for the value of a choice parameter, limited to the range of the list. */
inline int optionIndex (const juce::StringArray& names, float value)
{
    // Clamp before rounding: a huge value does not fit into an int.
    return juce::roundToInt (juce::jlimit (0.0f, static_cast<float> (names.size() - 1), value));
}

} // namespace wrenamp
