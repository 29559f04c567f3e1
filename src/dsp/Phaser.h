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

/** Sweeps notches through the sound, on the right a quarter of a turn ahead. Fades in and out when it is switched. */
class Phaser
{
public:
    void prepare (double sampleRate) noexcept;

    /** Works in place on the first two channels at most. */
    void process (float* const* channels, int numChannels, int numSamples, const Settings& settings) noexcept;

    /** Forgets the signal. The next block starts with its settings in full effect. */
    void reset() noexcept;

private:
    /** What moves towards the settings from sample to sample. */
    struct Controls
    {
        double mix = 0.0, rateHz = 0.0, depth = 0.0, feedback = 0.0;
        double sixStages = 0.0; // 0: four stages are heard, 1: six
    };

    using Stages = std::array<double, 6>; // one state each

    [[nodiscard]] static Controls targetsOf (const Settings& settings) noexcept;
    void follow (const Controls& targets) noexcept;
    [[nodiscard]] double filter (Stages& stages, double input, double turns) const noexcept;

    double rate = 48000.0;
    double controlShare = 1.0, rateShare = 1.0; // how much of a glide one sample covers
    double fadeStep = 1.0;

    bool fresh = true; // nothing was played yet: there is no need to fade in
    double fade = 0.0; // 0: switched off, 1: switched on
    bool sweeping = false;
    double phase = 0.0; // 0 to 1
    Controls controls;
    std::array<Stages, 2> sides {};
};

} // namespace wrenamp::phaser
