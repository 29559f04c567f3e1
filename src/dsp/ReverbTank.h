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

    /** Ends all glides at once, to play for so many channels. */
    void settle (size_t numChannels) noexcept;

    void clear() noexcept;

    /** Turns up what it holds. */
    void scale (float gain) noexcept;

    /** Replaces the sound of one or two channels by what the room answers. A second channel joins and leaves softly:
        both are heard on both sides. */
    void process (float* const* channels, size_t numChannels, int numSamples) noexcept;

private:
    // A whole part is worked on at once, for which every echo must come later than that.
    static constexpr size_t longestPart = 64;
    using Part = std::array<float, longestPart>;

    /** A ring of the latest samples. */
    struct Echo
    {
        std::vector<float> buffer;
        size_t position = 0;
        Part split {}; // stands in for samples that lie at both ends of the ring, or fill no whole vector

        /** The oldest samples, in place of which the newest are to be written before close(). */
        [[nodiscard]] float* open (size_t count) noexcept;
        void close (size_t count) noexcept;
        void clear() noexcept;
    };

    struct Side
    {
        std::array<Echo, 8> loops;
        std::array<Echo, 4> scatterers;
        std::array<float, 8> damped {};

        void
        process (const Part& input, const Part& dampings, const Part& feedbacks, size_t count, Part& output) noexcept;
        void scatter (Part& sound, size_t count) noexcept;
        void clear() noexcept;
    };

    void processPart (float* const* channels, size_t numChannels, size_t from, size_t count) noexcept;

    std::array<Side, 2> sides;
    size_t partLength = longestPart;
    juce::SmoothedValue<float> damping, feedback, ownGain, otherGain;
    juce::SmoothedValue<float> secondChannel; // 0: there is none, 1: it plays like the first
};

} // namespace wrenamp::reverb
