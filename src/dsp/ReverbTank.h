#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

#include <array>
#include <cstddef>
#include <vector>

namespace wrenamp::reverb
{

/** Core of the reverb: for the left and the right output, eight parallel comb filters with damping, followed by
    four all-pass filters each. */
class Tank
{
public:
    struct Room
    {
        float size = 0.5f;
        float damping = 0.5f;
        float width = 1.0f; // 0: both outputs sound the same
    };

    /** Returns the feedback gain of the comb filters. */
    [[nodiscard]] static float feedbackOf (const Room& room) noexcept { return room.size * 0.28f + 0.7f; }
    static constexpr double longestLoopSeconds = 1640.0 / 44100.0;

    void prepare (double sampleRate);

    /** Glides to the new values within 10 ms. */
    void setRoom (const Room& room) noexcept;

    /** Ends all glides at once. `numChannels` is the number of channels that will play. */
    void settle (size_t numChannels) noexcept;

    void clear() noexcept;

    /** Multiplies the stored samples by the gain. */
    void scale (float gain) noexcept;

    /** Replaces the signal of one or two channels by its reverb. Each channel is audible in both outputs, so a second
        one fades in and out when it is added or removed. */
    void process (float* const* channels, size_t numChannels, int numSamples) noexcept;

private:
    // Each part is processed as a whole, so it must not be longer than the shortest delay line.
    static constexpr size_t longestPart = 64;
    using Part = std::array<float, longestPart>;

    /** Delay line: a ring buffer whose length is the delay. */
    struct DelayBuffer
    {
        std::vector<float> buffer;
        size_t position = 0;
        Part scratch {}; // used for samples that wrap around the end of the buffer or fill no whole vector

        /** Returns the oldest samples. The caller replaces them by the newest ones and then calls close(). */
        [[nodiscard]] float* open (size_t count) noexcept;
        void close (size_t count) noexcept;
        void clear() noexcept;
    };

    struct Output
    {
        std::array<DelayBuffer, 8> loops;
        std::array<DelayBuffer, 4> allPasses;
        std::array<float, 8> damped {};

        void
        process (const Part& input, const Part& dampings, const Part& feedbacks, size_t count, Part& output) noexcept;
        void runAllPasses (Part& sound, size_t count) noexcept;
        void clear() noexcept;
    };

    void processPart (float* const* channels, size_t numChannels, size_t from, size_t count) noexcept;

    std::array<Output, 2> outputs;
    float storedGain = 1.0f; // applied to all stored samples when they are read
    size_t partLength = longestPart;
    juce::SmoothedValue<float> damping, feedback, ownGain, otherGain;
    juce::SmoothedValue<float> secondChannel; // 0: not in use, 1: in use
};

} // namespace wrenamp::reverb
