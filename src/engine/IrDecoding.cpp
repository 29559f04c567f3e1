#include "engine/IrDecoding.h"

#include <juce_audio_formats/juce_audio_formats.h>

namespace wrenamp
{

namespace
{

std::unique_ptr<juce::AudioFormatReader> openIr (const void* bytes, std::size_t size)
{
    juce::AudioFormatManager formats;
    formats.registerFormat (new juce::WavAudioFormat, true);
    formats.registerFormat (new juce::AiffAudioFormat, false);

    std::unique_ptr<juce::AudioFormatReader> reader (
        formats.createReaderFor (std::make_unique<juce::MemoryInputStream> (bytes, size, false)));
    if (reader == nullptr || reader->numChannels < 1
        || ! (reader->sampleRate >= 8000.0 && reader->sampleRate <= 768000.0) || reader->lengthInSamples < 1
        || static_cast<double> (reader->lengthInSamples) > 5.0 * reader->sampleRate)
        return nullptr;
    return reader;
}

} // namespace

bool isIr (const void* bytes, std::size_t size)
{
    return openIr (bytes, size) != nullptr;
}

std::optional<DecodedIr> decodeIr (const void* bytes, std::size_t size)
{
    const auto reader = openIr (bytes, size);
    if (reader == nullptr)
        return std::nullopt;

    juce::AudioBuffer<float> buffer (1, static_cast<int> (reader->lengthInSamples));
    if (! reader->read (&buffer, 0, buffer.getNumSamples(), 0, true, false))
        return std::nullopt;

    const auto* samples = buffer.getReadPointer (0);
    return DecodedIr { { samples, samples + buffer.getNumSamples() }, reader->sampleRate };
}

} // namespace wrenamp
