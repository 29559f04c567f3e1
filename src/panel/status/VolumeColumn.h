#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** A level with its peak and clip lamp, and the trim that sets it. */
class VolumeColumn final : public juce::Component
{
public:
    enum class Side
    {
        input,
        output
    };

    VolumeColumn (AmpProcessor&, Side);

    std::function<void (bool)> onGesture;          // the trim is being dragged, or no longer
    std::function<void (juce::Point<int>)> onMenu; // at a place on the screen
};

} // namespace wrenamp
