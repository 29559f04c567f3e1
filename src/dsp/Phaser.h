#pragma once

#include <array>

namespace wrenamp::phaser
{

struct Settings
{
    bool enabled = true;
    float mix = 50.0f; // percent
    float rateHz = 0.5f;
    float depth = 0.7f;     // 0 to 1
    float feedback = 0.3f;  // 0 to 0.5
    bool sixStages = false; // three notches instead of two
};

/** Phaser with four or six all-pass stages. The modulation of the right channel is 90 degrees ahead. Fades in and out
    when it is switched. */
class Phaser
{
public:
    void prepare (double sampleRate) noexcept;

    /** Works in place on the first two channels at most. */
    void process (float* const* channels, int numChannels, int numSamples, const Settings& settings) noexcept;

    /** Clears the state. The next block applies its settings at once. */
    void reset() noexcept;

private:
    /** Values that glide to the settings, sample by sample. */
    struct Controls
    {
        double mix = 0.0, rateHz = 0.0, depth = 0.0, feedback = 0.0;
        double sixStages = 0.0; // 0: four stages are heard, 1: six
    };

    using Stages = std::array<double, 6>; // one state each

    [[nodiscard]] static Controls targetsOf (const Settings& settings) noexcept;
    void advance (const Controls& targets) noexcept;
    [[nodiscard]] double blend (double four, double six) const noexcept
    {
        return four + controls.sixStages * (six - four);
    }
    [[nodiscard]] double shiftPhase (Stages& stages, double sample, double coefficient) const noexcept;
    [[nodiscard]] double filter (Stages& stages, double input, double lfoPhase) const noexcept;

    double rate = 48000.0;
    double controlCoefficient = 1.0, rateCoefficient = 1.0; // smoothing coefficients
    double fadeStep = 1.0;

    bool isFirstBlock = true; // the next block is the first since reset(): it needs no fade-in
    double fade = 0.0;        // 0: switched off, 1: switched on
    bool running = false;
    double phase = 0.0; // 0 to 1
    Controls controls;
    std::array<Stages, 2> channelStages {};
};

} // namespace wrenamp::phaser
