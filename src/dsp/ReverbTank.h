#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

#include <array>
#include <cstddef>
#include <vector>

namespace wrenamp::reverb
{

/** The dense echoes of a room: for each side eight damped loops at once, and four filters that scatter their sum. */
class Tank
{
public:
    struct Room
    {
        float size = 0.5f;
        float damping = 0.5f;
        float width = 1.0f; // 0: both sides hear the same
    };

    /** How much of the sound is left after a round through a loop. */
    [[nodiscard]] static float feedbackOf (const Room& room) noexcept { return room.size * 0.28f + 0.7f; }
    static constexpr double longestLoopSeconds = 1640.0 / 44100.0;

    void prepare (double sampleRate);

    /** Glides there within 10 ms. */
    void setRoom (const Room& room) noexcept;

    /** Ends all glides at once. */
    void settle() noexcept;

    void clear (size_t side) noexcept;

    /** Replaces the sound of one or two channels by what the room answers. */
    void process (float* const* channels, size_t numChannels, int numSamples) noexcept;

private:
    struct Loop
    {
        std::vector<float> buffer;
        size_t position = 0;
        float damped = 0.0f;

        float process (float input, float damping, float feedback) noexcept;
    };

    struct Scatterer
    {
        std::vector<float> buffer;
        size_t position = 0;

        float process (float input) noexcept;
    };

    struct Side
    {
        std::array<Loop, 8> loops;
        std::array<Scatterer, 4> scatterers;

        float process (float input, float damping, float feedback) noexcept;
    };

    std::array<Side, 2> sides;
    juce::SmoothedValue<float> damping, feedback, ownGain, otherGain;
};

} // namespace wrenamp::reverb
