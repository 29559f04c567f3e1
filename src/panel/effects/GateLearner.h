#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <atomic>
#include <functional>
#include <optional>
#include <vector>

namespace wrenamp
{

/** Measures the noise of the muted strings for three seconds and sets the gate's threshold just above it. Cancelled
    when the gate's switch or threshold is changed in the meantime. */
class GateLearner final : private juce::Timer
{
public:
    static constexpr int ticksPerRun = 90; // 30 per second

    enum class Outcome
    {
        learnt,
        nothingHeard,
        cancelled
    };

    struct Take
    {
        Outcome outcome;
        float thresholdDb = 0.0f; // only if learnt
    };

    GateLearner (juce::RangedAudioParameter& gateOn,
                 juce::RangedAudioParameter& threshold,
                 const std::atomic<float>& inputDb);

    /** Starts or restarts the measurement. */
    void start();
    bool isListening() const noexcept { return isTimerRunning(); }

    /** Returns the threshold that the levels so far would give. Empty before the first measured level. */
    std::optional<float> currentProposal() const;

    /** Input levels since the start of the measurement in dB, one for each tick. */
    const std::vector<float>& getHistory() const noexcept { return history; }

    /** Called by the timer 30 times a second. Public for tests. */
    void tick();

    std::function<void()> onStart;
    std::function<void (Take)> onDone;

private:
    void timerCallback() override { tick(); }
    bool haveSettingsChanged() const;
    void finish (Take);

    juce::RangedAudioParameter& gateOn;
    juce::RangedAudioParameter& threshold;
    const std::atomic<float>& inputDb;
    float gateOnBefore = 0.0f, thresholdBefore = 0.0f;
    std::optional<float> peakDb;
    std::vector<float> history;
};

} // namespace wrenamp
