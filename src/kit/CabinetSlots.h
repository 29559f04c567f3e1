#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

/** Every cabinet of a list as a tick on a line. A press or drag auditions the one under the pointer, letting go
    picks it. */
class CabinetSlots final : public juce::Component
{
public:
    void setCount (int newCount);

    /** -1 for none. A press in progress stays as it is. */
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
