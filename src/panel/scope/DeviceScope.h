#pragma once

#include "kit/ShowingTimer.h"
#include "kit/StillPicture.h"
#include "panel/scope/ScopeView.h"

namespace wrenamp
{

/** A small dark screen with one view of what the device does to the sound. Clicks pass through it. */
class DeviceScope final : public juce::Component
{
public:
    enum View
    {
        shape,
        envelope,
        transfer,
        tone,
        wave,
        device,
        photo,
        numViews
    };

    static const char* nameOf (int view);

    DeviceScope (AmpProcessor&, EqResponse&, int view);
    ~DeviceScope() override;

    int getView() const noexcept { return viewIndex; }

    void setFace (const DeviceFace&);
    const DeviceFace& getFace() const noexcept { return source.face; }

    /** Whether the texts and the photo have room in one picture. */
    bool faceFits() const;

    /** The wave view draws magnitudes from its lower edge. */
    void setHalfView (bool);
    bool isHalfView() const noexcept { return source.halfView; }

    /** How finely the tone view looks: 11, or 14 while there is room to see it. Ask the amplifier for the same. */
    void setFftOrder (int order) { source.fftOrder = order; }

    /** For a scope on a plain ground: it takes half the time to draw when nothing shines through its corners. */
    void fillCorners (juce::Colour);

    void paint (juce::Graphics&) override;

private:
    struct Ground
    {
        const ScopeView* view;
        bool isTone, halfView;
        juce::Colour corners;

        bool operator== (const Ground&) const = default;
    };

    juce::Rectangle<float> content() const;
    static void paintGround (juce::Graphics&, juce::Rectangle<float> area, const Ground&);

    ScopeSource source;
    const int viewIndex;
    const std::unique_ptr<ScopeView> view;
    juce::Colour corners;
    StillPicture<Ground> ground;
    ShowingTimer timer;
};

} // namespace wrenamp
