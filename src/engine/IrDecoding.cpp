#include "engine/IrDecoding.h"

#include <juce_audio_formats/juce_audio_formats.h>

namespace wrenamp
{

std::optional<DecodedIr> decodeIr (const void* bytes, std::size_t size)
{
    juce::AudioFormatManager formats;
    formats.registerFormat (new juce::WavAudioFormat, true);
    formats.registerFormat (new juce::AiffAudioFormat, false);

    const std::unique_ptr<juce::AudioFormatReader> reader (
        formats.createReaderFor (std::make_unique<juce::MemoryInputStream> (bytes, size, false)));
    if (reader == nullptr || reader->numChannels < 1
        || ! (reader->sampleRate >= 8000.0 && reader->sampleRate <= 768000.0))
        return std::nullopt;

    const auto length = reader->lengthInSamples;
    if (length < 1 || static_cast<double> (length) > 5.0 * reader->sampleRate)
        return std::nullopt;

    juce::AudioBuffer<float> buffer (1, static_cast<int> (length));
    if (! reader->read (&buffer, 0, buffer.getNumSamples(), 0, true, false))
        return std::nullopt;

    const auto* samples = buffer.getReadPointer (0);
    return DecodedIr { { samples, samples + buffer.getNumSamples() }, reader->sampleRate };
}

} // namespace wrenamp
