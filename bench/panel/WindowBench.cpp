#include "ThreadTime.h"
#include "engine/PreparedAmp.h"
#include "panel/editor/AmpEditor.h"

#include <benchmark/benchmark.h>

#include <atomic>
#include <thread>

namespace wrenamp::bench
{
namespace
{

/** A window with the complete editor. Needs a display. */
class ShownWindow final : public juce::Component
{
public:
    explicit ShownWindow (AmpProcessor& amp) : editor (amp, EditorHooks {})
    {
        addAndMakeVisible (editor);
        setSize (editor.getWidth(), editor.getHeight());
        setVisible (true);
        addToDesktop (0);
    }

    void paintOverChildren (juce::Graphics&) override { wasSeen = true; }

    bool wasSeen = false;

private:
    AmpEditor editor;
};

/** Plays through the amplifier in real time, like a sound device. */
class Player
{
public:
    Player (PreparedAmp& ampToPlay, bool plucks) : amp (ampToPlay), peak (plucks ? 0.3f : 0.0f) {}

    ~Player()
    {
        stop = true;
        thread.join();
    }

private:
    void run()
    {
        std::vector<float> left (PreparedAmp::blockSize), right (left);
        float* const channels[] = { left.data(), right.data() };
        auto due = std::chrono::steady_clock::now();
        for (int position = 0; ! stop; due += std::chrono::microseconds (1333))
        {
            for (std::size_t i = 0; i < left.size(); ++i, ++position)
            {
                const auto time = static_cast<float> (position % 24000) / 48000.0f;
                left[i] = right[i] = peak * std::exp (-3.0f * time) * std::sin (691.15f * time);
            }
            amp.process (channels);
            std::this_thread::sleep_until (due);
        }
    }

    PreparedAmp& amp;
    const float peak;
    std::atomic<bool> stop { false };
    std::thread thread { [this] { run(); } };
};

/** Measures the processor time of the message thread in one second. The result without a window is the part of the
    engine and of this loop. */
void secondOfPlaying (benchmark::State& state, bool hasWindow, bool plucks)
{
    PreparedAmp amp;
    const auto window = hasWindow ? std::make_unique<ShownWindow> (*amp.amp) : nullptr;
    const Player player (amp, plucks);
    const auto serveFor = [] (double seconds)
    {
        for (int i = 0; i < juce::roundToInt (100.0 * seconds); ++i)
        {
            juce::Thread::sleep (10);
            dispatchMessages();
        }
    };

    serveFor (1.5);
    for (auto _ : state)
        state.SetIterationTime (secondsOf ([&] { serveFor (1.0); }));
}

/** Measures the time until a new editor is painted for the first time. */
void opening (benchmark::State& state)
{
    PreparedAmp amp;
    for (auto _ : state)
    {
        const ShownWindow window (*amp.amp);
        if (! dispatchMessagesUntil ([&] { return window.wasSeen; }))
            state.SkipWithError ("no picture");
    }
}

BENCHMARK (opening)->Name ("Window/opens")->Unit (benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE (secondOfPlaying, none, false, true)
    ->Name ("Window/second without a window")
    ->Unit (benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations (4);
BENCHMARK_CAPTURE (secondOfPlaying, idle, true, false)
    ->Name ("Window/second of silence")
    ->Unit (benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations (4);
BENCHMARK_CAPTURE (secondOfPlaying, played, true, true)
    ->Name ("Window/second of playing")
    ->Unit (benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations (4);

} // namespace
} // namespace wrenamp::bench
