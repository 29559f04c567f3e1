#pragma once

#include "dsp/FractionalDelayLine.h"
#include "dsp/StateVariableFilter.h"
#include "dsp/SweepTrail.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <array>
#include <vector>

namespace wrenamp::chorus
{

struct Settings
{
    float mix = 0.5f;     // 0 switches the chorus off
    float depthMs = 1.5f; // the LFO changes the delay by up to this much, in both directions
    float delayMs = 8.0f;
    float rateHz = 0.7f;
    float crossoverHz = 200.0f; // lower frequencies stay dry

    bool operator== (const Settings&) const = default;
};

/** Chorus: adds a copy of the signal with a modulated delay. The modulation of the right channel is 90 degrees
    ahead. */
class Chorus
{
public:
    /** For one or two channels. */
    [[nodiscard]] bool prepare (double sampleRate, int numChannels);

    /** Works in place. Does nothing if there are more channels than prepared. */
    void process (float* const* channels, int numChannels, int numSamples, const Settings& settings) noexcept;

    /** Clears the state. The next block applies its settings at once. */
    void reset() noexcept;

    /** Returns how long the chorus can sound after its input has ended. */
    [[nodiscard]] static float getLongestTailSeconds() noexcept;

    /** Phase of the LFO, 0 to 1, for the display. */
    dsp::SweepTrail trail;

private:
    struct ChannelState
    {
        dsp::FractionalDelayLine line;
        std::array<dsp::SvfState<float>, 2> highPass;
        float inputGain = 0.0f; // fades the input in
        bool inUse = false;
    };

    /** Two exponential smoothers in series. The speed of the change is then smooth too, so that the pitch does not
        jump. */
    struct SoftGlide
    {
        double first = 0.0, value = 0.0;

        void advance (double target, double coefficient) noexcept;
    };

    void applySettings (const Settings& newSettings) noexcept;
    void start() noexcept;
    void clear (ChannelState& state) const noexcept;
    void tuneCrossover (double hz) noexcept;
    void advance() noexcept;
    [[nodiscard]] float secondVoice (ChannelState& state, float input, double delaySamples) const noexcept;

    double rate = 48000.0;
    std::vector<ChannelState> states;
    Settings settings;
    float inputGainStep = 1.0f;
    double depthCoefficient = 1.0, delayCoefficient = 1.0, rateCoefficient = 1.0, crossoverCoefficient = 1.0;

    double depthTarget = 0.0, delayTarget = 0.0; // samples
    double rateTargetHz = 0.7, crossoverTargetHz = 200.0;
    juce::SmoothedValue<float> mix { 0.5f };

    bool idle = true;
    SoftGlide depth, delay;
    double rateHz = 0.7, crossoverHz = 200.0;
    dsp::SvfCoefficients crossover;
    double phase = 0.0; // 0 to 1
};

} // namespace wrenamp::chorus
