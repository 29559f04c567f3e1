#include "platform/DataFolders.h"

#include <benchmark/benchmark.h>
#include <juce_audio_basics/juce_audio_basics.h>
#include <juce_gui_basics/juce_gui_basics.h>

int main (int argc, char** argv)
{
    benchmark::Initialize (&argc, argv);
    if (benchmark::ReportUnrecognizedArguments (argc, argv))
        return 1;

    // The results must not depend on the content that is installed on this machine.
    wrenamp::platform::useFactoryFolder (juce::File ("/none/Factory"));
    // When this function is set, JUCE ignores X11 errors. Otherwise Xlib would end the process.
    juce::JUCEApplicationBase::createInstance = []() -> juce::JUCEApplicationBase* { return nullptr; };
    const juce::ScopedJuceInitialiser_GUI framework;
    const juce::ScopedNoDenormals noDenormals; // as on the audio thread
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
