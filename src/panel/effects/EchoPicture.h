#pragma once

#include <juce_graphics/juce_graphics.h>

#include <array>
#include <cstddef>

namespace wrenamp
{

/** What went into the delay lately, a value every thirtieth of a second. */
class EchoLevels
{
public:
    static constexpr int capacity = 256;

    void push (float level) noexcept;

    /** 0 is the newest; what was forgotten counts as the newest. */
    float ago (int ticks) const noexcept;

    /** Something of it can still be seen. */
    bool isMoving() const noexcept { return quietTicks < capacity; }

private:
    std::array<float, capacity> levels {};
    std::size_t newest = 0;
    int quietTicks = capacity;
};

/** What the delay does. The shares go from 0 to 1. */
struct Echoes
{
    float timeMs = 350.0f;
    float offsetMs = 0.0f;
    float repeats = 0.0f;
    float mix = 0.0f;
    float dark = 0.0f;

    bool operator== (const Echoes&) const = default;
};

/** The dry sound and its echoes as a comb of bars, each as bright as what is heard of it at this moment. */
void drawEchoes (juce::Graphics& g, juce::Rectangle<float> area, const Echoes& echoes, const EchoLevels& levels);

} // namespace wrenamp
