#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

/** Shows the selected item. A click opens a menu of all items. The arrows select the previous or next item. */
class Selector final : public juce::Component
{
public:
    explicit Selector (juce::StringArray choices);

    void paint (juce::Graphics&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

    int getIndex() const noexcept { return index; }

    std::function<void (int)> onChange;

private:
    juce::Rectangle<int> body() const { return getLocalBounds().reduced (std::min (getWidth() / 2, 24), 0); }
    juce::Rectangle<int> arrow (int direction) const; // -1 for the left arrow, 1 for the right one
    void choose (int item);
    void setHovered (bool);

    const juce::StringArray items;
    int index = 0;
    bool hovered = false;
};

} // namespace wrenamp
