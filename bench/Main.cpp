#include <benchmark/benchmark.h>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_gui_basics/juce_gui_basics.h>

int main (int argc, char** argv)
{
    benchmark::Initialize (&argc, argv);
    if (benchmark::ReportUnrecognizedArguments (argc, argv))
        return 1;

    const juce::ScopedJuceInitialiser_GUI framework;
    const juce::ScopedNoDenormals flushed; // as the audio thread runs
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
