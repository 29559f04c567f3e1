#include "panel/cab/IrEnvelope.h"

#include <benchmark/benchmark.h>
#include <juce_audio_formats/juce_audio_formats.h>

namespace
{

/** Five seconds at 768 kHz, the longest response that a cabinet plays. */
juce::MemoryBlock longestResponse()
{
    juce::AudioBuffer<float> sound (1, 5 * 768000);
    juce::Random random (1);
    for (int i = 0; i < sound.getNumSamples(); ++i)
        sound.setSample (0, i, random.nextFloat() - 0.5f);

    juce::MemoryBlock bytes;
    juce::WavAudioFormat wav;
    const std::unique_ptr<juce::AudioFormatWriter> writer (
        wav.createWriterFor (new juce::MemoryOutputStream (bytes, false), 768000.0, 1, 16, {}, 0));
    writer->writeFromAudioSampleBuffer (sound, 0, sound.getNumSamples());
    return bytes;
}

/** One of the 60 frames per second while the picture of the impulse response zooms. */
void responseZoomStep (benchmark::State& state)
{
    const mossgate::appkit::IrEnvelope envelope (longestResponse());
    std::vector<float> bins (512);
    auto part = 5000.0;
    for (auto _ : state)
    {
        part = part > 20.0 ? part * 0.9 : 5000.0;
        envelope.overview (part, bins);
        benchmark::DoNotOptimize (bins.data());
    }
}
BENCHMARK (responseZoomStep)->Unit (benchmark::kMicrosecond);

} // namespace
