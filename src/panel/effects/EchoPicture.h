#pragma once

#include <juce_graphics/juce_graphics.h>

#include <array>
#include <cstddef>

namespace wrenamp
{

/** Recent input levels of the delay, 30 per second. */
class EchoLevels
{
public:
    static constexpr int capacity = 256;

    void push (float level) noexcept;

    /** Returns the level of `ticks` ticks ago. Beyond the capacity, returns the newest level. */
    float getLevel (int ticksAgo) const noexcept;

    /** Returns true while any of the levels is visible. */
    bool hasVisibleLevel() const noexcept { return quietTicks < capacity; }

private:
    std::array<float, capacity> levels {};
    std::size_t newest = 0;
    int quietTicks = capacity;
};

/** Settings of the delay for its display. `repeats`, `mix` and `dark` are between 0 and 1. */
struct EchoSettings
{
    float timeMs = 350.0f;
    float offsetMs = 0.0f;
    float repeats = 0.0f;
    float mix = 0.0f;
    float dark = 0.0f;

    bool operator== (const EchoSettings&) const = default;
};

/** Draws the dry signal and its echoes as a row of bars. The brighter a bar, the louder its echo at this moment. */
void drawEchoes (juce::Graphics& g,
                 juce::Rectangle<float> area,
                 const EchoSettings& settings,
                 const EchoLevels& levels);

} // namespace wrenamp
