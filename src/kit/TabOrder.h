#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Tab passes over what the pointer can't reach either: what is in a block that is off, or behind a larger view. */
class TabOrder final : public juce::KeyboardFocusTraverser
{
public:
    TabOrder() = default;

    /** A page over everything else is a focus container of its own: Tab goes from it to its parts and stays there. */
    explicit TabOrder (juce::Component& pageOnTop) : page (&pageOnTop) {}

    juce::Component* getNextComponent (juce::Component* current) override;
    juce::Component* getPreviousComponent (juce::Component* current) override;
    std::vector<juce::Component*> getAllComponents (juce::Component* parent) override;

private:
    juce::Component* const page = nullptr;
};

} // namespace wrenamp
