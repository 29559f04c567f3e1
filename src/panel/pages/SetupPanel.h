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

    /** Shows the page that was open last, with what is on the disk now. */
    void open() { setVisible (true); }

    std::function<void()> onLibraryChanged;
    std::function<void()> onViewChanged;
};

} // namespace wrenamp
