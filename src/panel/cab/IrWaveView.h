#pragma once

#include "kit/StillPicture.h"
#include "panel/cab/IrEnvelope.h"
#include "panel/cab/IrPicture.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace mossgate::appkit
{

/** Displays an impulse response with a handle for its trim and one for each cut filter. It has no access to parameters:
    the owner sets the values, and callbacks report what the player does with the handles. */
class IrWaveView final : public juce::Component, private juce::Timer
{
public:
    using Cut = IrPicture::Cut;
    using Trim = IrPicture::Trim;

    /** Callbacks of one handle. */
    struct HandleCallbacks
    {
        std::function<void()> beginDrag, endDrag;
        std::function<void (float)> move;  // with the new trim fraction or frequency
        std::function<void (int)> steepen; // with the number of steps to a steeper slope
    };

    IrWaveView();
    ~IrWaveView() override;

    /** Shows the response in an audio file's bytes; nullptr clears the view. */
    void setIrBytes (const juce::MemoryBlock*);
    double lengthMs() const noexcept { return envelope.lengthMs(); }

    void setCuts (Cut highPass, Cut lowPass);
    void setTrim (Trim);

    /** Zooms smoothly to the first `ms` milliseconds, or to the whole response for 0. */
    void setTrimMarker (double ms);

    /** Zooms smoothly until the trim point is in the middle. */
    void zoomToTrim();

    /** Finishes the zoom at once. */
    void finishAnimation();

    /** Returns the smallest trim, as a fraction of the response. */
    float shortestTrim() const;

    void resized() override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void enablementChanged() override { repaint(); }
    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;

    HandleCallbacks trimCallbacks, highPassCallbacks, lowPassCallbacks;
    std::function<void()> onMenu;
    std::function<void (juce::Graphics&, juce::Rectangle<float>)> paintBackground;
    bool shortInfo = false; // shows the file's format in its short form
    int infoWidth = 0;      // width available for that text; 0 for the whole view

private:
    using Handle = IrPicture::Handle;

    void timerCallback() override;
    void highlight (Handle);
    void release();
    void releaseMissingHandles();
    const HandleCallbacks& callbacksOf (Handle) const;
    void dragTrim (float x, bool withoutSnapping);
    double visibleMsFor (double marker) const;
    void updateVisiblePart();

    IrEnvelope envelope;
    IrPicture picture;
    double shownMarkerMs = 0.0;  // length of the visible part; 0 is the whole response
    double targetMarkerMs = 0.0; // the same at the end of the zoom
    Handle held = Handle::none;
    float slopeY = 0.0f; // y position of the last change of the slope
    wrenamp::StillPicture<IrPicture> grid;
    wrenamp::StillPicture<IrPicture> response { true }; // an overlay: the spectra behind it change all the time
};

} // namespace mossgate::appkit
