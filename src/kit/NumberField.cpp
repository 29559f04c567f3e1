#include "kit/NumberField.h"

#include "kit/Drawing.h"
#include "tables/Palette.h"

namespace wrenamp
{

NumberField::NumberField (std::function<Target()> source) : target (std::move (source))
{
    setRepaintsOnMouseActivity (true);
    textField.setInputRestrictions (7, "0123456789.,");
    textField.onFocusLost = [this] { textField.cancel(); };
}

void NumberField::refresh()
{
    const auto now = target();
    if (now.text == getTitle())
        return;
    setTitle (now.text);
    setMouseCursor (now.parameter != nullptr ? juce::MouseCursor::UpDownResizeCursor : juce::MouseCursor::NormalCursor);
    repaint();
}

void NumberField::paint (juce::Graphics& g)
{
    const auto area = getLocalBounds().toFloat();
    const auto corner = area.getHeight() / 2.0f;
    g.setColour (theme::inset);
    g.fillRoundedRectangle (area, corner);
    g.setColour (theme::hair2);
    g.drawRoundedRectangle (area.reduced (0.5f), corner, 1.0f);
    g.setColour (isMouseOver() ? theme::tx : theme::txDim);
    drawTrackedText (g, getTitle(), panelFont(), juce::Justification::centred, area, 0.04f);
}

void NumberField::mouseDown (const juce::MouseEvent& event)
{
    held = event.mods.isPopupMenu() ? Target() : target();
    if (held.parameter == nullptr)
        return;
    startValue = plainValue();
    held.parameter->beginChangeGesture();
}

void NumberField::mouseDrag (const juce::MouseEvent& event)
{
    if (held.parameter != nullptr && event.mouseWasDraggedSinceMouseDown())
        write (startValue - static_cast<float> (event.getDistanceFromDragStartY()) * held.perPixel);
}

void NumberField::mouseUp (const juce::MouseEvent& event)
{
    if (held.parameter == nullptr)
        return;
    held.parameter->endChangeGesture();
    if (event.getNumberOfClicks() < 2 || event.mouseWasDraggedSinceMouseDown())
        return;

    const auto takeTyped = [this] (float typed)
    {
        if (typed <= 0.0f && held.parameter->getNormalisableRange().start > 0.0f)
            return; // not a number, or 0 by mistake
        held.parameter->beginChangeGesture();
        write (typed);
        held.parameter->endChangeGesture();
    };
    textField.open (*this, getLocalBounds(), plainValue(), theme::violet, takeTyped, 0, panelFontHeight);
}

float NumberField::plainValue() const
{
    return held.parameter->convertFrom0to1 (held.parameter->getValue());
}

void NumberField::write (float plain)
{
    held.parameter->setValueNotifyingHost (held.parameter->convertTo0to1 (plain));
    refresh();
}

} // namespace wrenamp
