#pragma once

#include "dsp/StateVariableFilter.h"
#include "dsp/SweepTrail.h"

#include <array>
#include <atomic>

namespace wrenamp::envfilter
{

struct Settings
{
    float amount = 0.5f;   // 0 to 1; 0 switches the filter off
    bool bandPass = false; // false: low-pass
    bool down = false;     // louder notes close the filter
    float resonance = 4.0f;
    int range = 1; // index in filterRangeNames
    bool keepLows = true;
    float keepHz = 150.0f; // lower frequencies stay dry
    float releaseMs = 120.0f;

    bool operator== (const Settings&) const = default;
};

struct Range
{
    double lowestHz, highestHz;
};

/** Returns the range of the filter sweep for an index in filterRangeNames. */
[[nodiscard]] Range rangeAt (int index) noexcept;

/** Auto-wah: the level of the input controls the cutoff of a resonant filter. */
class EnvelopeFilter
{
public:
    [[nodiscard]] bool prepare (double sampleRate);

    /** Works in place on one channel. `key` is the signal whose level controls the filter; nullptr means the channel
        itself. */
    void process (float* samples, const float* key, int numSamples, const Settings& settings) noexcept;

    /** Clears the state. The next block applies its settings at once. */
    void reset() noexcept;

    /** Returns the current cutoff frequency. Thread-safe. */
    [[nodiscard]] float getCutoffHz() const noexcept { return publishedCutoffHz.load (std::memory_order_relaxed); }

    /** The cutoff frequency over the last second, for the display. Gets no new points while the filter stands still. */
    dsp::SweepTrail trail;

private:
    /** Values that glide to the settings, sample by sample. Frequencies are logarithms to base 2. */
    struct Controls
    {
        double mix = 1.0, sensitivityDb = 6.0, resonance = 4.0;
        double keepLows = 1.0; // 0 or 1
        double down = 0.0;     // 0 or 1
        double lowestLog2 = 7.2, highestLog2 = 11.6, keepLog2 = 7.2;
    };

    /** Crossfade between the low-pass and the band-pass mode. The crossover of the band-pass path shifts the phase of
        the signal. So an all-pass filter first shifts the phase of the low-pass path slowly by the same amount. Then
        the two paths are crossfaded. */
    struct Crossfade
    {
        int lowPassLength = 1, blendLength = 1, phaseShiftLength = 1; // samples
        int lowPass = 0;  // position in the fade of the low-pass path, 0 to lowPassLength
        int bandPass = 0; // position in the fade of the band-pass path, 0 to end()

        [[nodiscard]] int end() const noexcept { return phaseShiftLength + 2 * blendLength; }
        [[nodiscard]] bool isBlending() const noexcept
        {
            return bandPass > phaseShiftLength + blendLength && bandPass < end();
        }
        void jumpTo (bool on, bool toBandPass) noexcept;
        void advance (bool on, bool toBandPass) noexcept;

        // Each from 0 to 1
        [[nodiscard]] double lowPassWeight() const noexcept;
        [[nodiscard]] double phaseShifterWeight() const noexcept;
        [[nodiscard]] double phaseShiftProgress() const noexcept;
        [[nodiscard]] double bandPassWeight() const noexcept;
    };

    struct States
    {
        dsp::SvfState<float> split, lowPass, phaseShifter, bandPass;
        std::array<dsp::SvfState<float>, 2> lows, highs;
    };

    void applySettings (const Settings& newSettings) noexcept;
    void start (bool skipFadeIn) noexcept;
    void advance (float keyLevel) noexcept;
    void glideControls() noexcept;
    [[nodiscard]] double sweepTarget() const noexcept;
    void tuneCutoff() noexcept;
    void tuneCrossover() noexcept;
    void tunePhaseShifter() noexcept;
    [[nodiscard]] double warped (double hz) const noexcept;
    [[nodiscard]] float filter (float sample) noexcept;

    double rate = 0.0; // 0: not prepared
    Settings settings;
    double maxCutoffLog2 = 14.0;
    double controlCoefficient = 1.0, cutoffCoefficient = 1.0; // smoothing coefficients
    double releaseMs = 120.0;
    float attack = 0.0f, release = 0.0f;

    bool isFirstBlock = true; // the next block is the first since reset(): it needs no fade-in
    bool idle = true;
    Controls targets, controls;
    Crossfade crossfade;
    float envelope = 0.0f;
    double cutoffLog2 = 7.2;
    double cutoffHz = 150.0;
    double makeup = 1.0; // compensates for the gain of the resonance

    dsp::SvfCoefficients split, lowPass, bandPass, phaseShifter, lows, highs;
    States states;

    std::atomic<float> publishedCutoffHz { 150.0f };
    double trailCutoffLog2 = 0.0;
    int stillSamples = 0;
};

} // namespace wrenamp::envfilter
