#pragma once

#include "dsp/Biquad.h"

#include <array>

namespace wrenamp::dsp
{

/** A high-pass and a low-pass of 12 dB per octave. Each fades in and out when switched; corner frequencies glide. */
class CutFilter
{
public:
    struct Settings
    {
        bool highPassOn = false;
        double highPassHz = 50.0;
        bool lowPassOn = false;
        double lowPassHz = 4500.0;
    };

    /** The first block applies its settings at once, without a fade. */
    void prepare (double newSampleRate) noexcept;

    /** Works in place on the first two channels at most. */
    void process (float* const* channels, int numChannels, int numSamples, const Settings& settings) noexcept;

    void reset() noexcept;

    /** Call when the level of the input jumps by this gain. Scales the filter state to match, which avoids a click. */
    void scale (double gain) noexcept;

private:
    static constexpr int chunkLength = 32; // samples between two new designs while the corner glides

    struct Filter
    {
        bool highPass;
        float mix = 0.0f; // 0 is dry, 1 is filtered
        double cornerHz = 1000.0;
        int position = 0;                                        // in the chunk
        BiquadCoefficients lastCoefficients {}, coefficients {}; // at the start and at the end of the chunk
        std::array<BiquadState<double>, 2> states {};
    };

    void design (Filter& filter, double cornerHz) const noexcept;
    void glide (Filter& filter, double targetHz) const noexcept;
    void startFilter (Filter& filter, bool on, double cornerHz) const noexcept;
    void runFilter (Filter& filter, float* const* channels, int numChannels, int numSamples, bool on, double targetHz)
        const noexcept;

    Filter highPass { true }, lowPass { false };
    double sampleRate = 48000.0;
    double glideFactor = 0.0;
    float mixStep = 1.0f;
    bool started = false;
};

} // namespace wrenamp::dsp
