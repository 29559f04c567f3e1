#pragma once

#include "dsp/PitchCycles.h"
#include "dsp/StateVariableFilter.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <atomic>

namespace wrenamp::octave
{

struct Settings
{
    float amount = 0.5f; // 0 to 1; 0 switches the effect off
    float toneHz = 120.0f;
    float thresholdDb = -50.0f; // quieter notes get no octave

    bool operator== (const Settings&) const = default;
};

/** Octaver: adds a voice one octave below single notes. As in an analogue pedal, the voice is a filtered square wave
    that follows the cycles of the note. */
class Octave
{
public:
    [[nodiscard]] bool prepare (double sampleRate);

    /** Tracks the mean of one or two channels and adds the same voice to each. */
    void process (float* const* channels, int numChannels, int numSamples, const Settings& settings) noexcept;

    /** Clears the state. The next block applies its settings at once. */
    void reset() noexcept;

    /** Returns whether a note was tracked at the end of the last block. Thread-safe. */
    [[nodiscard]] bool isTracking() const noexcept { return tracking.load (std::memory_order_relaxed); }

private:
    void applySettings (const Settings& newSettings) noexcept;
    void start() noexcept;
    void tuneTone (double hz) noexcept;
    [[nodiscard]] float nextVoiceSample (float input) noexcept;

    double rate = 0.0; // 0: not prepared
    Settings settings;

    bool idle = true;
    juce::SmoothedValue<float> level, inputGain;
    juce::SmoothedValue<float, juce::ValueSmoothingTypes::Multiplicative> toneHz { 120.0f };
    PitchCycles cycles;

    dsp::SvfCoefficients tone, rumbleFilter;
    dsp::SvfState<float> toneState, rumbleState;
    bool voiceCleared = true;

    std::atomic<bool> tracking { false };
};

} // namespace wrenamp::octave
