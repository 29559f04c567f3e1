#pragma once

#include "kit/BlockFrame.h"

#include <atomic>
#include <functional>

namespace wrenamp
{

/** A narrow block that guards a level: one rail, and a lamp under it. */
class GuardBlock final : public BlockFrame
{
public:
    /** The level lights the lamp, 0 to 1; the flag marks a hit until the lamp is clicked. */
    GuardBlock (const juce::String& name,
                juce::RangedAudioParameter& value,
                juce::RangedAudioParameter& power,
                float rangeMin,
                float rangeMax,
                bool offAtBottom,
                std::function<float()> level,
                std::atomic<bool>& hitFlag);

    std::function<void (juce::Point<int>)> onMenu; // at a place on the screen
};

} // namespace wrenamp
