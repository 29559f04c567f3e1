#pragma once

#include "dsp/FractionalDelayLine.h"
#include "dsp/ReverbTank.h"
#include "dsp/StateVariableFilter.h"

#include <atomic>
#include <span>
#include <vector>

namespace wrenamp::reverb
{

struct Settings
{
    bool enabled = true;     // false: the input is muted, and the tail rings out
    int type = 1;            // index in reverbTypeNames
    float mix = 20.0f;       // percent, on top of the dry sound
    float decay = 1.0f;      // 0.5 to 2: shorter or longer than usual for the type
    float preDelayMs = 0.0f; // up to 100
    float lowCutHz = 120.0f;

    bool operator== (const Settings&) const = default;
};

/** Reverb with rooms, a plate and a spring to choose from. */
class Reverb
{
public:
    /** For one or two channels. Blocks longer than `usualBlockLength` are processed in parts. */
    [[nodiscard]] bool prepare (double sampleRate, int numChannels, int usualBlockLength);

    /** Works in place. Does nothing if there are more channels than prepared. */
    void process (float* const* channels, int numChannels, int numSamples, const Settings& settings) noexcept;

    /** Applies the settings of another preset at once. Call while the input is muted. Multiplies the remaining tail by
        `gain`, so that it stays as loud as before if a gain behind the reverb changes by 1 / `gain`. If the reverb is
        off in the new preset, the tail keeps its room until it has faded. */
    void jumpTo (const Settings& settings, float gain) noexcept;

    /** Clears the tail. The next block applies its settings at once. */
    void reset() noexcept;

    /** Thread-safe. */
    [[nodiscard]] float getTailSeconds() const noexcept { return tailSeconds.load (std::memory_order_relaxed); }

    /** Returns the wet signal of the first channel in the last block. If the block was processed in parts, returns only
        the last part. */
    [[nodiscard]] std::span<const float> getWet() const noexcept { return wet; }

private:
    struct ChannelState
    {
        std::vector<float> buffer;
        dsp::FractionalDelayLine sweep;
        dsp::FractionalDelayLine preDelay;
        dsp::SvfState<double> lowCut;
        bool inUse = false;
    };

    void applySettings (const Settings& newSettings) noexcept;
    [[nodiscard]] double preDelayTarget() const noexcept;
    void tuneLowCut (double hz) noexcept;
    void clear (size_t channel) noexcept;
    void processPart (float* const* channels, size_t numChannels, int numSamples) noexcept;
    [[nodiscard]] bool isSteady() const noexcept;
    void shapeSteadyTail (size_t numChannels, int numSamples) noexcept;
    void shapeTail (size_t numChannels, int numSamples) noexcept;

    double rate = 48000.0;
    std::vector<ChannelState> states;
    Tank tank;
    Settings settings;

    float mix = 0.2f, decay = 1.0f, preDelayMs = 0.0f, lowCutHz = 120.0f;

    bool started = false;
    int silentSamples = 0;  // since the tail of a switched-off reverb was last heard
    float inputGain = 0.0f; // 0: switched off, 1: switched on
    float gainStep = 1.0f;
    float currentMix = 0.2f;
    float fadeStep = 1.0f;                     // per sample, for currentMix, preDelayWeight and sweepWeight
    double lastPreDelay = 0.0, preDelay = 0.0; // samples
    float preDelayWeight = 1.0f;               // crossfade from lastPreDelay (0) to preDelay (1)
    double currentLowCutHz = 120.0, lowCutCoefficient = 1.0;
    dsp::SvfCoefficients lowCut;
    float sweepPhase = 0.0f;                      // 0 to 1
    float sweepTarget = 0.0f, sweepWeight = 0.0f; // 0: plain tail, 1: modulated tail

    std::span<const float> wet;
    std::atomic<float> tailSeconds { 0.0f };
};

} // namespace wrenamp::reverb
