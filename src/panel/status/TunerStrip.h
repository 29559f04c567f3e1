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

/** The tuner under the faceplate: the note, a needle or a strobe, and the cents at the other end. */
class TunerStrip final : public juce::Component
{
public:
    explicit TunerStrip (AmpProcessor&);
    ~TunerStrip() override;

    void paint (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;

    std::function<bool()> isMuted;
    std::function<void (juce::Point<int>)> onMenu; // at a place on the screen

private:
    /** All that is drawn. */
    struct Reading
    {
        bool heard = false;
        int note = 0;
        double cents = 0.0;  // as they are
        float needle = 0.0f; // smoothed
        int humHz = 0;
        bool inTune = false;
        bool strobe = false;
        bool muteMark = false;

        struct Lane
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
    juce::Colour tuneColour() const;
    void paintNote (juce::Graphics&, juce::Rectangle<float>) const;
    void paintNeedle (juce::Graphics&, juce::Rectangle<float>) const;
    void paintStrobe (juce::Graphics&, juce::Rectangle<float>) const;
    void paintLane (juce::Graphics&, juce::Rectangle<float>, const Reading::Lane&, int harmonic) const;

    analysis::Tuner& tuner;
    Reading shown;
};

} // namespace wrenamp
