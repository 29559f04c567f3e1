#include "library/DeviceLibrary.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdlib>

using wrenamp::device::DeviceLibrary;

namespace
{

/** A home with 500 captures of 300 kB, about as trainers write them. */
class Captures : public benchmark::Fixture
{
public:
    void SetUp (benchmark::State&) override
    {
        previous = juce::SystemStats::getEnvironmentVariable ("HOME", {});
        home = juce::File::createTempFile ("home");
        home.createDirectory();
        setenv ("HOME", home.getFullPathName().toRawUTF8(), 1);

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

    void TearDown (benchmark::State&) override
    {
        setenv ("HOME", previous.toRawUTF8(), 1);
        home.deleteRecursively();
    }

private:
    juce::String previous;
    juce::File home;
};

void scan()
{
    benchmark::DoNotOptimize (DeviceLibrary::scan ("WrenAmp", DeviceLibrary::Slot::Any, true));
}

BENCHMARK_DEFINE_F (Captures, ListedFirst) (benchmark::State& state)
{
    for (auto _ : state)
        scan();
}

BENCHMARK_DEFINE_F (Captures, ListedAgain) (benchmark::State& state)
{
    scan();
    for (auto _ : state)
        scan();
}

// Each run has a home of its own, so one iteration is what the program's start pays.
BENCHMARK_REGISTER_F (Captures, ListedFirst)->Iterations (1)->Repetitions (5)->Unit (benchmark::kMillisecond);
BENCHMARK_REGISTER_F (Captures, ListedAgain)->Unit (benchmark::kMillisecond);

} // namespace
