#pragma once

#include "kit/ShowingTimer.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <optional>
#include <vector>

namespace wrenamp
{

/** A translucent decibel scale beside a level column, shown while the column's trim is dragged. */
class DragRuler final : public juce::Component
{
public:
    struct Mark
    {
        float value;
        bool major; // longer, and with a label
    };

    DragRuler();

    void paint (juce::Graphics&) override;

    std::vector<Mark> marks;
    bool ticksOnLeft = true;
    bool oneDecimal = false;
    juce::Colour valueColour;
    std::function<float (juce::Rectangle<float> area, float value)> valueToPosition;
    std::function<float()> currentValue;

private:
    void refresh();
    juce::String labelOf (float value) const;

    std::optional<float> drawnValue;
    ShowingTimer timer { *this, 30, [this] { refresh(); } };
};

} // namespace wrenamp
