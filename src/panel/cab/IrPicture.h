#pragma once

#include <juce_graphics/juce_graphics.h>

#include <vector>

namespace mossgate::appkit
{

/** What the picture of an impulse response shows, and where. A plain value: two that are equal look the same. */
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
        bool manual = false;   // the handle is there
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

    // Places
    float xOfTime (double ms) const;
    float xOfHz (float hz) const;
    float hzAt (float x) const;
    float trimX() const;
    float curveY (float hz) const;
    bool has (Handle) const;
    Handle handleAt (float x) const;

    /** The time line that the pointer is near to, or else the fraction itself. */
    float snapped (float fraction, float x) const;

    // Layers, from the lowest
    void paintGround (juce::Graphics&) const;
    void paintResponse (juce::Graphics&) const;
    void paintReadout (juce::Graphics&) const;

    juce::Rectangle<float> area;
    double lengthMs = 0.0;       // of the response; 0 when there is none
    double shownMs = 0.0;        // of it, from the beginning
    std::vector<float> overview; // of what is shown: 1 is the loudest
    Cut highPass, lowPass;
    Trim trim;
    Handle lit = Handle::none; // in the hand, or under the pointer

private:
    void paintEnvelope (juce::Graphics&) const;
    void paintTrim (juce::Graphics&) const;
    void paintCuts (juce::Graphics&) const;
    void paintCut (juce::Graphics&, const Cut&, Handle, juce::Colour) const;
};

} // namespace mossgate::appkit
