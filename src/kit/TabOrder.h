#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** The order in which Tab moves the keyboard focus. It skips controls that can't be clicked, because their block is off
    or a larger view covers them. */
class TabOrder final : public juce::KeyboardFocusTraverser
{
public:
    TabOrder() = default;

    /** For a page that covers everything else. The page must be a keyboard focus container. Tab moves from the page to
        its controls and stays there. */
    explicit TabOrder (juce::Component& pageOnTop) : page (&pageOnTop) {}

    juce::Component* getNextComponent (juce::Component* current) override;
    juce::Component* getPreviousComponent (juce::Component* current) override;
    std::vector<juce::Component*> getAllComponents (juce::Component* parent) override;

private:
    juce::Component* const page = nullptr;
};

} // namespace wrenamp
