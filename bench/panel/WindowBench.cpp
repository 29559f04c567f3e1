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
class EditorWindow final : public juce::Component
{
public:
    explicit EditorWindow (AmpProcessor& amp) : editor (amp, EditorHooks {})
    {
        addAndMakeVisible (editor);
        setSize (editor.getWidth(), editor.getHeight());
        setVisible (true);
        addToDesktop (0);
    }

    void paintOverChildren (juce::Graphics&) override { isPainted = true; }

    bool isPainted = false;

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

/** Measures the processor time that the message thread uses in one second of playing. Subtract the result without a
    window, which is the time of the engine and of this loop, to get the time of the window. */
void secondOfPlaying (benchmark::State& state, bool hasWindow, bool plucks)
{
    PreparedAmp amp;
    const auto window = hasWindow ? std::make_unique<EditorWindow> (*amp.amp) : nullptr;
    const Player player (amp, plucks);
    const auto runMessageLoop = [] (double seconds)
    {
        for (int i = 0; i < juce::roundToInt (100.0 * seconds); ++i)
        {
            juce::Thread::sleep (10);
            dispatchMessages();
        }
    };

    runMessageLoop (1.5);
    for (auto _ : state)
        state.SetIterationTime (secondsOf ([&] { runMessageLoop (1.0); }));
}

/** Measures the time until a new editor is painted for the first time. */
void opening (benchmark::State& state)
{
    PreparedAmp amp;
    for (auto _ : state)
    {
        const EditorWindow window (*amp.amp);
        if (! dispatchMessagesUntil ([&] { return window.isPainted; }))
            state.SkipWithError ("the window was not painted");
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
