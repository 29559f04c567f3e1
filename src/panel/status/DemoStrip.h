#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

class AmpProcessor;

/** Plays riffs through the amplifier. */
class DemoStrip final : public juce::Component
{
public:
    explicit DemoStrip (AmpProcessor&);
};

} // namespace wrenamp
