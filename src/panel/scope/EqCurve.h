#pragma once

#include "kit/StillPicture.h"
#include "panel/scope/ResponseLine.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>
#include <functional>
#include <vector>

namespace wrenamp
{

/** The equaliser's frequency response with handles to drag. It stores no settings: it reports every edit through a
    callback, and the owner then updates the handles. */
class EqCurve final : public juce::Component
{
public:
    struct Handle
    {
        enum class Kind
        {
            gainOnly,
            cutLine, // vertical, at the corner frequency of the high-pass or low-pass
            point
        };

        double hz = 1000.0;
        double gainDb = 0.0;
        Kind kind = Kind::point;
        bool visible = false;
        juce::Colour colour;

        bool operator== (const Handle&) const = default;
    };

    /** A dot at the frequency that one of the device's controls changes most. */
    struct Marker
    {
        double hz;
        juce::Colour colour;

        bool operator== (const Marker&) const = default;
    };

    static constexpr float maxDb = 15.0f; // the scale reaches from -15 to 15 dB
    static constexpr float margin = 6.0f; // above and below the scale

    // How the curve is drawn
    static constexpr float corner = 9.0f;
    static constexpr float labelFontHeight = 12.0f;
    static constexpr float fillAlpha = 0.4f;
    static constexpr float markerRadius = 3.0f, markerRim = 1.2f;

    explicit EqCurve (EqResponse&);

    using Handles = std::array<Handle, 7>;
    void setHandles (const Handles&);
    void setMarkers (const std::vector<Marker>&);

    /** Repaints the curve if the response has changed. */
    void update();

    std::function<void (int handle, double hz, double gainDb)> onDrag;
    std::function<void (int handle, bool down)> onGrab;
    std::function<void (int handle, float delta)> onWheel;
    std::function<void (int handle, int steps)> onSlopeStep;
    std::function<void (double hz)> onEmptyDoubleClick;
    std::function<void (int handle)> onHandleDoubleClick;
    std::function<void (juce::Graphics&, juce::Rectangle<float>)> paintBackground;
    std::function<void (juce::Point<int> onScreen)> onRightClick;
    std::function<void()> onClick; // beside all handles, delayed until it can no longer become a double click

    void resized() override { update(); }
    void visibilityChanged() override { hadFirstClick = false; }
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void paint (juce::Graphics&) override;

private:
    // Positions in the picture
    juce::Rectangle<float> area() const { return getLocalBounds().toFloat(); }
    double hzAt (float x) const;
    double gainAt (float y) const;
    int handleAt (juce::Point<float>) const;
    void hover (int handle);

    juce::Rectangle<int> responseRows() const;
    void paintHandle (juce::Graphics&, const Handle&, bool active) const;

    EqResponse& response;
    ResponseLine line;
    StillPicture<> grid;
    StillPicture<std::vector<float>> drawnResponse;
    Handles handles;
    std::vector<Marker> markers;
    int hovered = -1, dragged = -1;
    bool pressedBesideHandles = false;
    bool hadFirstClick = false;  // false if a double click began on another view, which then opened this one
    int clicks = 0;              // a delayed onClick is dropped if this has changed
    float lastStepY = 0.0f;
};

} // namespace wrenamp
