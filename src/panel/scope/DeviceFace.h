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

/** What the panel shows about a device: texts, the parts of its circuit and a photo. */
struct DeviceFace
{
    static constexpr float gap = 14.0f;
    static constexpr float tallRow = 56.0f; // height of a row of part icons above the text

    juce::String makeAndModel;
    juce::StringArray titleLines, infoLines;
    std::vector<CircuitPart> parts;
    juce::Image photo; // invalid when there is none

    /** Returns the title lines, an empty line and the info lines. */
    juce::StringArray allLines() const;

    int countParts() const; // limited to the number that is drawn

    /** Returns the height of the lines and of the row of part icons above them. `iconRowHeight` is the height of this
        row, which is left out if there are no parts. */
    float blockHeight (float iconRowHeight, const juce::StringArray& lines) const;

    float photoWidth (float height) const;

    /** Returns the width of the column of part icons beside the photo. */
    float partsColumnWidth (float height) const;

    /** Returns whether a picture of this size has room for both the texts and the photo. */
    bool fits (float width, float height) const;
};

} // namespace wrenamp
