#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Every device that the installed packs name, with what its makers want said. */
class DisclaimerPanel final : public juce::Component
{
public:
    explicit DisclaimerPanel (const juce::String& codeName);
};

} // namespace wrenamp
