#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** The tuner under the faceplate. */
class TunerStrip final : public juce::Component
{
public:
    explicit TunerStrip (AmpProcessor&);

    std::function<bool()> isMuted;
    std::function<void (juce::Point<int>)> onMenu; // at a place on the screen
};

} // namespace wrenamp
