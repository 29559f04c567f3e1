#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>
#include <functional>

namespace wrenamp
{

class AmpProcessor;

namespace analysis
{
class Tuner;
}

/** The tuner below the faceplate: note name, needle or strobe, and deviation in cents. */
class TunerStrip final : public juce::Component
{
public:
    // How the strip is drawn
    static constexpr float corner = 9.0f;
    static constexpr float tickAlpha = 0.5f, mainTickAlpha = 0.9f;
    static constexpr float orangeCents = 25.0f; // the needle turns from green to orange up to this deviation

    explicit TunerStrip (AmpProcessor&);
    ~TunerStrip() override;

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;

    std::function<bool()> isMuted;
    std::function<void (juce::Point<int>)> onMenu; // with the position on the screen

private:
    /** Everything that is displayed. A change triggers a repaint. */
    struct Reading
    {
        bool hasPitch = false;
        int note = 0;
        double cents = 0.0;  // not smoothed
        float needle = 0.0f; // smoothed cents
        int humHz = 0;
        bool inTune = false;
        bool strobe = false;
        bool muteMark = false;

        struct Lane // a row of the strobe, which shows one harmonic
        {
            double drift = 0.0, position = 0.0;
            float level = 0.0f;
            bool operator== (const Lane&) const = default;
        };
        std::array<Lane, 3> lanes;

        bool operator== (const Reading&) const = default;
    };

    Reading read() const;
    void refresh();
    juce::String noteText() const;
    juce::String centsText() const;
    juce::Colour deviationColour() const;
    void paintNote (juce::Graphics&, juce::Rectangle<float>) const;
    void paintNeedle (juce::Graphics&, juce::Rectangle<float>) const;
    void paintStrobe (juce::Graphics&, juce::Rectangle<float>) const;
    void paintLane (juce::Graphics&, juce::Rectangle<float>, const Reading::Lane&, int harmonic) const;

    analysis::Tuner& tuner;
    Reading reading; // as displayed
};

} // namespace wrenamp
