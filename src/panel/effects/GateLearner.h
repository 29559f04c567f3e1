#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <atomic>
#include <functional>
#include <optional>
#include <vector>

namespace wrenamp
{

/** Listens to the strings at rest for three seconds and sets the gate's threshold just above their noise. Whoever
    touches the gate meanwhile calls it off. */
class GateLearner final : private juce::Timer
{
public:
    static constexpr int ticksPerRun = 90; // thirty a second

    enum class Outcome
    {
        learnt,
        nothingHeard,
        cancelled
    };

    struct Take
    {
        Outcome outcome;
        float thresholdDb = 0.0f; // when learnt
    };

    GateLearner (juce::RangedAudioParameter& gateOn,
                 juce::RangedAudioParameter& threshold,
                 const std::atomic<float>& inputDb);

    /** Begins, or begins again. */
    void start();
    bool isListening() const noexcept { return isTimerRunning(); }

    /** What the threshold would become now. */
    std::optional<float> currentProposal() const;

    /** Every level of the run so far, in dB. */
    const std::vector<float>& getHistory() const noexcept { return history; }

    /** What happens thirty times a second while it listens. */
    void tick();

    std::function<void()> onStart;
    std::function<void (Take)> onDone;

private:
    void timerCallback() override { tick(); }
    bool wasTouched() const;
    void finish (Take);

    juce::RangedAudioParameter& gateOn;
    juce::RangedAudioParameter& threshold;
    const std::atomic<float>& inputDb;
    float gateOnBefore = 0.0f, thresholdBefore = 0.0f;
    std::optional<float> peakDb;
    std::vector<float> history;
};

} // namespace wrenamp
