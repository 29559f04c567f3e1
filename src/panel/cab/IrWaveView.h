#pragma once

#include "kit/StillPicture.h"
#include "panel/cab/IrEnvelope.h"
#include "tables/Palette.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <vector>

namespace mossgate::appkit
{

/** The picture of an impulse response, with a handle for its trim and one for each cut filter. It owns no parameter:
    what it shows is given to it, and what the player does with the handles it tells. */
class IrWaveView final : public juce::Component, private juce::Timer
{
public:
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
    enum class Handle
    {
        none,
        trim,
        highPass,
        lowPass
    };

    void timerCallback() override;

    Handle handleAt (float x) const;
    void setHover (Handle);
    const Hand& handOn (Handle) const;
    void dragTrim (float x, bool free);
    float snapped (float fraction, float x) const;

    double shownMs() const;
    double windowMs (double marker) const;
    float xOfTime (double ms) const;
    float xOfHz (float hz) const;
    float hzAt (float x) const;
    float trimX() const;
    float curveY (float hz) const;

    /** Takes over what the pictures show. */
    template <typename Value>
    void change (Value& shown, const Value& now)
    {
        if (shown == now)
            return;
        shown = now;
        redraw();
    }

    void redraw();
    void rebuildOverview();
    void paintGround (juce::Graphics&) const;
    void paintResponse (juce::Graphics&) const;
    void paintGuides (juce::Graphics&) const;
    void paintEnvelope (juce::Graphics&) const;
    void paintTrim (juce::Graphics&) const;
    void paintCuts (juce::Graphics&) const;
    void paintCut (juce::Graphics&, const Cut&, Handle, juce::Colour) const;
    void paintReadout (juce::Graphics&) const;

    IrEnvelope envelope;
    std::vector<float> overview; // of the shown window
    double shownMarkerMs = 0.0;  // the window's length; 0 is the whole response
    double targetMarkerMs = 0.0; // where it is moving to
    Cut highPass, lowPass;
    Trim trim;
    Handle hover = Handle::none;
    Handle held = Handle::none;
    float slopeY = 0.0f; // where the next step of a slope counts from
    wrenamp::StillPicture ground;
    wrenamp::StillPicture response { true }; // over the moving background
};

} // namespace mossgate::appkit
