#pragma once

#include <juce_graphics/juce_graphics.h>

#include <vector>

namespace wrenamp
{

enum class PartKind
{
    tube,
    bipolarTransistor,
    fieldEffectTransistor,
    signalProcessor,
    diode,
    amplifierChip,
    transformer,
    tape
};

/** A kind of part in a device's circuit, and how many of them there are. */
struct CircuitPart
{
    PartKind kind;
    int count;

    bool operator== (const CircuitPart&) const = default;
};

/** What the panel tells about a device. */
struct DeviceFace
{
    static constexpr float gap = 14.0f;
    static constexpr float tallRow = 56.0f; // of parts above the lines

    juce::String makeAndModel;
    juce::StringArray titleLines, infoLines;
    std::vector<CircuitPart> parts;
    juce::Image photo; // invalid when there is none

    /** The title, and the rest after an empty line. */
    juce::StringArray allLines() const;

    int countParts() const;

    /** How tall so many lines are below a row of parts of that height. */
    float blockHeight (float partsRow, const juce::StringArray& lines) const;

    float photoWidth (float height) const;

    /** The room that the parts take beside the photo. */
    float partsColumnWidth (float height) const;

    /** Whether one picture of this size has room for both the texts and the photo. */
    bool fits (float width, float height) const;
};

} // namespace wrenamp
