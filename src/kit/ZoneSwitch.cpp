#include "kit/ZoneSwitch.h"

#include "kit/Pill.h"
#include "kit/Tell.h"
#include "tables/Palette.h"

namespace wrenamp
{

ZoneSwitch::ZoneSwitch() : colour (theme::orange)
{
    setInterceptsMouseClicks (true, false);
}

void ZoneSwitch::attach (juce::RangedAudioParameter& newParameter)
{
    parameter = &newParameter;
    attachment =
        std::make_unique<juce::ParameterAttachment> (newParameter, [this] (float value) { setOn (value > 0.5f); });
    attachment->sendInitialUpdate();
}

void ZoneSwitch::toggle()
{
    if (attachment != nullptr)
        attachment->setValueAsCompleteGesture (parameter->getValue() > 0.5f ? 0.0f : 1.0f);
    else
        setOn (! on);
}

void ZoneSwitch::setOn (bool shouldBeOn)
{
    if (on == shouldBeOn)
        return;
    on = shouldBeOn;
    repaint();
    tell (onChange, on);
}

void ZoneSwitch::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isPopupMenu())
        toggle();
}

void ZoneSwitch::paint (juce::Graphics& g)
{
    const auto track = getLocalBounds().toFloat().reduced (0.5f);
    fillPill (g, track, colour, on);
    g.setColour (colour.withAlpha (0.85f));
    g.drawRoundedRectangle (track, track.getHeight() / 2.0f, 1.2f);

    const auto diameter = track.getHeight() - 4.0f;
    const auto toEdge = 2.0f + diameter / 2.0f;
    drawPillThumb (g, { on ? track.getRight() - toEdge : track.getX() + toEdge, track.getCentreY() }, diameter, on);
}

} // namespace wrenamp
