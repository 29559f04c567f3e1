#include "platform/DataFolders.h"

#include <benchmark/benchmark.h>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_gui_basics/juce_gui_basics.h>

int main (int argc, char** argv)
{
    benchmark::Initialize (&argc, argv);
    if (benchmark::ReportUnrecognizedArguments (argc, argv))
        return 1;

    // Measurements must not follow what is installed.
    wrenamp::platform::useFactoryFolder (juce::File ("/none/Factory"));
    // A program of its own: otherwise the framework lets any complaint of the display end it.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    const juce::ScopedJuceInitialiser_GUI framework;
    const juce::ScopedNoDenormals flushed; // as the audio thread runs
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
