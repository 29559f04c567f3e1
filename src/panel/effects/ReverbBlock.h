#pragma once

#include "kit/BlockFrame.h"
#include "kit/Knob.h"
#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"
#include "kit/StillPicture.h"
#include "kit/VoicingSelector.h"
#include "panel/block/SpectrumFrames.h"
#include "panel/effects/ReverbDecay.h"
#include "tables/Palette.h"

namespace wrenamp
{

class AmpProcessor;

/** The reverb block: type, decay, pre-delay, low cut and mix. */
class ReverbBlock final : public BlockFrame
{
public:
    explicit ReverbBlock (AmpProcessor&);

    /** Parts of the block, for the web export. */
    struct Parts
    {
        VoicingSelector& type;
        Knob &mix, &decay, &preDelay;
        juce::Component& view;
    };
    Parts getParts() noexcept { return { type, mix, decay, preDelay, view }; }

private:
    /** Shows the spectra of the reverb's input and tail, its decay curve, and the low cut as a line that can be
        dragged. */
    struct View final : juce::Component
    {
        explicit View (ReverbBlock& owner) : block (owner) {}

        void paint (juce::Graphics&) override;
        void mouseDown (const juce::MouseEvent&) override;
        void mouseDrag (const juce::MouseEvent&) override;
        void mouseUp (const juce::MouseEvent&) override;

        float xOf (double hz) const;
        void moveLowCut (float x) const;
        void paintSpectra (juce::Graphics&) const;

        struct Curves
        {
            ReverbDecay::Peaks decay;
            float mix, lowCutHz;
            bool grabbed;

            bool operator== (const Curves&) const = default;
        };

        ReverbBlock& block;
        StillPicture<> background;
        StillPicture<Curves> curves;
        bool grabbed = false;
    };

    void layoutBody (juce::Rectangle<int> body) override;
    void updateType();
    void refresh();

    AmpProcessor& amp;
    SpectrumFrames inputSpectrum, tailSpectrum;
    bool showsSpectra = false;
    float shownMix = 0.0f;
    ReverbDecay tail;

    VoicingSelector type;
    Knob mix { "Mix", theme::violet, 0 };
    Knob decay { "Decay", theme::violet, 0 };
    Knob preDelay { "Pre", theme::violet, 0 };
    Knob lowCut { "Low cut", theme::violet, 0 };
    View view { *this };
    ShowingTimer timer { view, 30, [this] { refresh(); } };
    ParameterLinks links;
};

} // namespace wrenamp
