#include "kit/MiniClose.h"

#include <algorithm>

namespace wrenamp
{

MiniClose::MiniClose() : LeftClickButton ("close")
{
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
}

void MiniClose::paintButton (juce::Graphics& g, bool highlighted, bool down)
{
    const auto reach = 0.24f * (float) std::min (getWidth(), getHeight());
    const auto cross =
        juce::Rectangle<float> (2.0f * reach, 2.0f * reach).withCentre (getLocalBounds().toFloat().getCentre());

    juce::Path strokes;
    strokes.startNewSubPath (cross.getTopLeft());
    strokes.lineTo (cross.getBottomRight());
    strokes.startNewSubPath (cross.getTopRight());
    strokes.lineTo (cross.getBottomLeft());

    g.setColour (colour.withMultipliedAlpha (highlighted || down ? 1.0f : 0.6f));
    g.strokePath (strokes, { 1.6f, juce::PathStrokeType::curved, juce::PathStrokeType::rounded });
}

/** Ignores the second press of a double click: the first one may have removed a row, and the next row now lies here. */
void MiniClose::mouseDown (const juce::MouseEvent& event)
{
    if (event.getNumberOfClicks() != 2)
        LeftClickButton::mouseDown (event);
}

} // namespace wrenamp
