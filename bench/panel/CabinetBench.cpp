#include "panel/cab/IrEnvelope.h"

#include <benchmark/benchmark.h>
#include <juce_audio_formats/juce_audio_formats.h>

namespace
{

/** Returns a WAV file of five seconds at 768 kHz, the longest impulse response that a cabinet accepts. */
juce::MemoryBlock longestImpulseResponse()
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

/** Measures the calculation for one frame while the display of the impulse response zooms, with 60 frames per second.
 */
void responseZoomStep (benchmark::State& state)
{
    const mossgate::appkit::IrEnvelope envelope (longestImpulseResponse());
    std::vector<float> bins (512);
    auto visibleMs = 5000.0;
    for (auto _ : state)
    {
        visibleMs = visibleMs > 20.0 ? visibleMs * 0.9 : 5000.0;
        envelope.overview (visibleMs, bins);
        benchmark::DoNotOptimize (bins.data());
    }
}
BENCHMARK (responseZoomStep)->Unit (benchmark::kMicrosecond);

} // namespace
