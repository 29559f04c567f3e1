#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** All settings and both libraries, over the whole window. */
class SetupPanel final : public juce::Component
{
public:
    explicit SetupPanel (AmpProcessor&);

    std::function<void()> onLibraryChanged;
    std::function<void()> onViewChanged;
};

} // namespace wrenamp
