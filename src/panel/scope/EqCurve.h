#pragma once

#include "kit/StillPicture.h"
#include "panel/scope/ResponseLine.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>
#include <functional>
#include <vector>

namespace wrenamp
{

/** The equaliser's response with handles to draw it by. It keeps no settings: every edit leaves through a hook, and
    whoever owns it sets the handles anew. */
class EqCurve final : public juce::Component
{
public:
    struct Handle
    {
        enum class Kind
        {
            gainOnly,
            cutLine, // upright, at the corner of a cut
            point
        };

        double hz = 1000.0;
        double gainDb = 0.0;
        Kind kind = Kind::point;
        bool visible = false;
        juce::Colour colour;

        bool operator== (const Handle&) const = default;
    };

    /** Where a control of the device works. */
    struct Marker
    {
        double hz;
        juce::Colour colour;

        bool operator== (const Marker&) const = default;
    };

    explicit EqCurve (EqResponse&);

    using Handles = std::array<Handle, 7>;
    void setHandles (const Handles&);
    void setMarkers (const std::vector<Marker>&);

    /** Looks whether the response is another one, and draws it. */
    void update();

    std::function<void (int handle, double hz, double gainDb)> onDrag;
    std::function<void (int handle, bool down)> onGrab;
    std::function<void (int handle, float delta)> onWheel;
    std::function<void (int handle, int steps)> onSlopeStep;
    std::function<void (double hz)> onEmptyDoubleClick;
    std::function<void (int handle)> onHandleDoubleClick;
    std::function<void (juce::Graphics&, juce::Rectangle<float>)> paintBackground;
    std::function<void (juce::Point<int> onScreen)> onRightClick;
    std::function<void()> onClick; // beside all handles, once it can't become a double click any more

    void resized() override { update(); }
    void visibilityChanged() override { firstClickHere = false; }
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void paint (juce::Graphics&) override;

private:
    // Places in the picture, whose scale reaches from -15 to 15 dB
    juce::Rectangle<float> area() const { return getLocalBounds().toFloat(); }
    double hzAt (float x) const;
    double gainAt (float y) const;
    int handleAt (juce::Point<float>) const;
    void hover (int handle);

    juce::Rectangle<int> responseRows() const;
    void paintHandle (juce::Graphics&, const Handle&, bool active) const;

    EqResponse& response;
    ResponseLine line;
    StillPicture<> ground;
    StillPicture<std::vector<float>> drawnResponse;
    Handles handles;
    std::vector<Marker> markers;
    int hovered = -1, dragged = -1;
    bool pressedBeside = false;
    bool firstClickHere = false; // of a double click: it may have opened this view
    int clicks = 0;
    float lastStepY = 0.0f;
};

} // namespace wrenamp
