#pragma once

#include "kit/StillPicture.h"
#include "panel/cab/IrEnvelope.h"
#include "panel/cab/IrPicture.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace mossgate::appkit
{

/** The picture of an impulse response, with a handle for its trim and one for each cut filter. It owns no parameter:
    what it shows is given to it, and what the player does with the handles it tells. */
class IrWaveView final : public juce::Component, private juce::Timer
{
public:
    using Cut = IrPicture::Cut;
    using Trim = IrPicture::Trim;

    /** What holds one of the handles. */
    struct Hand
    {
        std::function<void()> take, letGo;
        std::function<void (float)> move;  // to a fraction or frequency
        std::function<void (int)> steepen; // by steps of the slope
    };

    IrWaveView();
    ~IrWaveView() override;

    /** Null for silence. */
    void setIrBytes (const juce::MemoryBlock*);
    double lengthMs() const noexcept { return envelope.lengthMs(); }

    void setCuts (Cut highPass, Cut lowPass);
    void setTrim (Trim);

    /** Moves to a window of this length, 0 for the whole response. */
    void setTrimMarker (double ms);

    /** Moves to where the trim point stands in the middle. */
    void zoomToTrim();

    /** Ends such a move at once. */
    void arrive();

    /** The shortest part that a trim may leave, as a fraction. */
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

    Hand trimHand, highPassHand, lowPassHand;
    std::function<void()> onMenu;
    std::function<void (juce::Graphics&, juce::Rectangle<float>)> paintBackground;
    bool shortInfo = false; // in place of all that the file says of itself
    int infoWidth = 0;      // the room for it

private:
    using Handle = IrPicture::Handle;

    void timerCallback() override;
    void light (Handle);
    void release();
    void forgetMissing();
    const Hand& handOn (Handle) const;
    void dragTrim (float x, bool free);
    double windowMs (double marker) const;
    void showWindow();

    IrEnvelope envelope;
    IrPicture picture;
    double shownMarkerMs = 0.0;  // the window's length; 0 is the whole response
    double targetMarkerMs = 0.0; // where it is moving to
    Handle held = Handle::none;
    float slopeY = 0.0f; // where the next step of a slope counts from
    wrenamp::StillPicture<IrPicture> ground;
    wrenamp::StillPicture<IrPicture> response { true }; // over the moving background
};

} // namespace mossgate::appkit
