#pragma once

#include <juce_graphics/juce_graphics.h>

#include <vector>

namespace mossgate::appkit
{

/** Contents and geometry of the impulse response display. A plain value: if two are equal, they look the same, so a
    cached image can be reused. */
struct IrPicture
{
    struct Cut
    {
        bool on = false;
        float hz = 0.0f;
        int slope = 12; // dB per octave

        bool operator== (const Cut&) const = default;
    };

    struct Trim
    {
        bool on = false;
        bool manual = false;   // with a handle to drag
        float fraction = 1.0f; // of the response's length

        bool operator== (const Trim&) const = default;
    };

    enum class Handle
    {
        none,
        trim,
        highPass,
        lowPass
    };

    bool operator== (const IrPicture&) const = default;

    // Coordinates
    float xOfTime (double ms) const;
    float xOfHz (float hz) const;
    float hzAt (float x) const;
    float trimX() const;
    float curveY (float hz) const;
    bool has (Handle) const;
    Handle handleAt (float x) const;

    /** Snaps the trim to the time lines: returns the position of the line near `x` as a fraction of the response's
        length, or `fraction` if there is no line near `x`. */
    float snapped (float fraction, float x) const;

    // Layers, from bottom to top
    void paintGrid (juce::Graphics&) const;
    void paintResponse (juce::Graphics&) const;
    void paintReadout (juce::Graphics&) const;

    juce::Rectangle<float> area;
    double lengthMs = 0.0;       // of the response; 0 when there is none
    double visibleMs = 0.0;      // the visible part begins at 0 ms
    std::vector<float> overview; // peaks of the visible part, normalised to 1
    Cut highPass, lowPass;
    Trim trim;
    Handle highlighted = Handle::none; // dragged or under the pointer

private:
    void paintEnvelope (juce::Graphics&) const;
    void paintTrim (juce::Graphics&) const;
    void paintCuts (juce::Graphics&) const;
    void paintCut (juce::Graphics&, const Cut&, Handle, juce::Colour) const;
};

} // namespace mossgate::appkit
