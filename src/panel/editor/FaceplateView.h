#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

class AmpProcessor;

/** All blocks of the amplifier in their rows. */
class FaceplateView final : public juce::Component
{
public:
    explicit FaceplateView (AmpProcessor&);
};

} // namespace wrenamp
