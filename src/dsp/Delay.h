#pragma once

#include "dsp/FractionalDelayLine.h"

#include <atomic>
#include <vector>

namespace wrenamp::delay
{

struct Settings
{
    bool enabled = true;   // false: the input is muted, and the echoes ring out
    float mix = 25.0f;     // percent, on top of the dry sound
    float repeats = 35.0f; // percent of an echo that comes back as the next one
    float dark = 45.0f;    // 0 to 100: how much of the treble each repeat loses
    float offsetMs = 0.0f; // delays the echoes on the right, or on the left when it is negative

    bool synced = true;      // the time is a division of the tempo, not timeMs
    int division = 5;        // index in delayDivisionNames
    bool followsHost = true; // use the tempo of the host if it has one
    double hostBpm = 0.0;    // 0: unknown
    float bpm = 120.0f;
    float timeMs = 350.0f;

    bool operator== (const Settings&) const = default;
};

/** Delay whose echoes get darker and quieter with every repeat. The delay time glides to a new value, which bends the
    pitch of the echoes as on a tape machine. */
class Delay
{
public:
    /** For one or two channels. */
    [[nodiscard]] bool prepare (double sampleRate, int numChannels);

    /** Works in place. Does nothing if there are more channels than prepared. */
    void process (float* const* channels, int numChannels, int numSamples, const Settings& settings) noexcept;

    /** Applies the settings of another preset at once. Call while the input is muted. Multiplies the remaining echoes
        by `gain`, so that they stay as loud as before if a gain behind the delay changes by 1 / `gain`. Crossfades
        them to the new delay time, or keeps the old time if the new settings switch the delay off. */
    void jumpTo (const Settings& settings, float gain) noexcept;

    /** Clears the echoes. The next block applies its settings at once. */
    void reset() noexcept;

    // Thread-safe
    [[nodiscard]] float getTailSeconds() const noexcept { return tailSeconds.load (std::memory_order_relaxed); }
    /** Returns the current delay time, also during a glide. */
    [[nodiscard]] float getTimeMs() const noexcept { return currentTimeMs.load (std::memory_order_relaxed); }
    [[nodiscard]] float getOffsetMs() const noexcept { return currentOffsetMs.load (std::memory_order_relaxed); }
    /** Returns the input peak of the first channel in the last block. */
    [[nodiscard]] float getInputPeak() const noexcept { return inputPeak.load (std::memory_order_relaxed); }

private:
    struct ChannelState
    {
        dsp::FractionalDelayLine loop;
        dsp::FractionalDelayLine offsetLine; // behind the feedback loop, so that it delays all echoes equally
        float tone = 0.0f;                   // state of the filter in the loop
        double lastOffset = 0.0;             // samples, before the last jumpTo()
        double offset = 0.0;                 // samples
        float inputGain = 0.0f;              // fades the input in and out
        bool inUse = false;

        void clear() noexcept;
    };

    void applySettings (const Settings& newSettings) noexcept;
    void startCrossfade() noexcept;
    [[nodiscard]] double offsetTarget (size_t channel) const noexcept;
    [[nodiscard]] float inputGainTarget() const noexcept { return settings.enabled ? 1.0f : 0.0f; }
    void startChannels (size_t numChannels) noexcept;
    void finishGlides() noexcept;
    [[nodiscard]] bool isIdle() const noexcept;
    [[nodiscard]] bool isSteady (size_t numChannels) const noexcept;
    void play (float* const* channels, size_t numChannels, int numSamples) noexcept;
    void playSteady (ChannelState& state, float* samples, size_t numSamples) const noexcept;
    void playMoving (float* const* channels, size_t numChannels, int numSamples) noexcept;
    [[nodiscard]] float echo (ChannelState& state, float input) const noexcept;
    [[nodiscard]] bool receivedSilence (int numSamples) const noexcept;
    void publishTimes() noexcept;

    double rate = 48000.0;
    std::vector<ChannelState> states;
    Settings settings;

    double timeMs = 350.0, offsetMs = 0.0, toneHz = 4000.0;
    float feedback = 0.35f, toneCoefficient = 1.0f, mix = 0.25f;
    double timeCoefficient = 1.0, offsetCoefficient = 1.0; // smoothing coefficients

    bool started = false;
    int silentSamples = 0;        // written to the delay lines since the delay was switched off
    double delay = 0.0;           // samples
    double lastDelay = 0.0;       // before the last jumpTo()
    float lastDelayWeight = 0.0f; // weight of lastDelay in the crossfade, falls to 0
    float gainStep = 1.0f;
    float currentMix = 0.25f, currentFeedback = 0.35f, currentToneCoefficient = 1.0f;
    float controlStep = 1.0f; // per sample, for lastDelayWeight and the three values above

    std::atomic<float> tailSeconds { 0.0f };
    std::atomic<float> currentTimeMs { 350.0f };
    std::atomic<float> currentOffsetMs { 0.0f };
    std::atomic<float> inputPeak { 0.0f };
};

} // namespace wrenamp::delay
