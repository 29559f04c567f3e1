#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

/** A line with a tick for each cabinet of a list. Pressing or dragging auditions the cabinet under the pointer, and
    releasing the mouse button selects it. */
class CabinetSlots final : public juce::Component
{
public:
    void setCount (int newCount);

    /** Pass -1 for none. Does not change a press in progress. */
    void setSelected (int slot);
    int getSelected() const noexcept { return selected; }

    void mouseEnter (const juce::MouseEvent&) override { repaint(); }
    void mouseExit (const juce::MouseEvent&) override { repaint(); }
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

    std::function<void (int)> audition;
    std::function<void (int)> pick;

private:
    float innerWidth() const;
    float slotX (int slot) const;

    int count = 0;
    int selected = -1;
    int pressed = -1;
};

} // namespace wrenamp
