#pragma once

#include "kit/ShowingTimer.h"
#include "kit/StillPicture.h"
#include "panel/scope/ScopeView.h"

namespace wrenamp
{

/** A small display with one view of the device or of its signal. Mouse clicks pass through it. */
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

    /** Returns whether the device's texts and photo fit into one picture. */
    bool faceFits() const;

    /** Sets whether the wave view draws only the magnitude of the waveform, upwards from its lower edge. */
    void setHalfView (bool);
    bool isHalfView() const noexcept { return source.halfView; }

    /** Sets the FFT order of the tone view: 11, or 14 for a large picture. Set ChainMeters::equaliserOrder as well. */
    void setFftOrder (int order) { source.fftOrder = order; }

    /** Fills the corners with the colour of the plain background. Drawing an opaque scope takes half the time. */
    void fillCorners (juce::Colour);

    void paint (juce::Graphics&) override;

private:
    struct Background
    {
        const ScopeView* view;
        bool isTone, halfView;
        juce::Colour corners;

        bool operator== (const Background&) const = default;
    };

    juce::Rectangle<float> content() const;
    static void paintBackground (juce::Graphics&, juce::Rectangle<float> area, const Background&);

    ScopeSource source;
    const int viewIndex;
    const std::unique_ptr<ScopeView> view;
    juce::Colour corners;
    StillPicture<Background> background;
    ShowingTimer timer;
};

} // namespace wrenamp
