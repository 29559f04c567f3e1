#include "library/DeviceLibrary.h"
#include "support/TemporaryHome.h"

#include <benchmark/benchmark.h>

#include <cmath>

using wrenamp::device::DeviceLibrary;

namespace
{

/** A home folder with 500 captures of 300 kB each. They have the same structure as the files of common training
 * programs. */
class Captures
{
public:
    Captures()
    {
        juce::MemoryOutputStream text;
        text << R"({"version":"0.5.1","metadata":{"name":"x","gear_model":"Some Amp","gear_type":"amp"},)"
             << R"("architecture":"WaveNet","config":{"layers":[{"dilations":[1,2,4,8]}]},"weights":[0.5)";
        for (int i = 0; text.getPosition() < 300000; ++i)
            text << ", " << juce::String (std::sin (i), 18);
        text << R"(],"sample_rate":48000})";

        const auto folder = DeviceLibrary::devicesFolder ("WrenAmp");
        for (int i = 0; i < 500; ++i)
            folder.getChildFile ("capture " + juce::String (i) + ".nam")
                .replaceWithData (text.getData(), text.getDataSize());
    }

private:
    const wrenamp::TemporaryHome home;
};

void scan()
{
    benchmark::DoNotOptimize (DeviceLibrary::scan ("WrenAmp", DeviceLibrary::Slot::Any, true));
}

void scanWithoutCache (benchmark::State& state)
{
    const Captures captures;
    for (auto _ : state)
        scan();
}
// Each repetition starts with a new home folder, and a second iteration would find the cache of the first.
BENCHMARK (scanWithoutCache)->Iterations (1)->Repetitions (5)->Unit (benchmark::kMillisecond);

void scanWithCache (benchmark::State& state)
{
    const Captures captures;
    scan();
    for (auto _ : state)
        scan();
}
BENCHMARK (scanWithCache)->Unit (benchmark::kMillisecond);

} // namespace
