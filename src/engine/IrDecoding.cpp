#include "engine/IrDecoding.h"

#include <juce_audio_formats/juce_audio_formats.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

namespace wrenamp
{

namespace
{

// The framework reads in small pieces and would wait for ever for a frame that is larger than one. When it names the
// channels, it counts them all again for each.
constexpr unsigned int maxChannels = 64;

// 60 dB above full scale. Cabinets lie far below, and more would overflow what follows.
constexpr float loudestSample = 1000.0f;

/** The file with nothing but its format and its samples. The framework believes what the other chunks claim: a few
   bytes can announce thousands of markers or gigabytes of text. */
juce::MemoryBlock withoutExtras (std::string_view file)
{
    constexpr std::size_t headSize = 12;
    if (file.size() < headSize)
        return {};

    const auto isAiff = file.starts_with ("FORM");
    const auto numberAt = [&] (std::size_t place)
    {
        const auto* bytes = file.data() + place;
        return std::size_t { isAiff ? juce::ByteOrder::bigEndianInt (bytes)
                                    : juce::ByteOrder::littleEndianInt (bytes) };
    };
    if (! file.starts_with ("RF64")) // there the length stands elsewhere
        file = file.substr (0, std::max (headSize, 8 + numberAt (4)));

    juce::MemoryBlock kept (file.data(), headSize);
    auto hasFormat = false;
    for (auto place = headSize; place + 8 <= file.size();)
    {
        const auto name = file.substr (place, 4);
        const auto length = numberAt (place + 4);
        // A second format could take the size of the frames away again, by which the framework divides.
        const auto isFormat = ! hasFormat && (name == "fmt " || name == "COMM") && place + 12 <= file.size();
        // In both kinds of file the channels are the upper half of the format's first four bytes.
        if (isFormat && numberAt (place + 8) >> 16 > maxChannels)
            return {};
        hasFormat = hasFormat || isFormat;
        // Samples in front of their format would be cut into frames of no known size.
        if (isFormat || name == "ds64" || (hasFormat && (name == "data" || name == "SSND")))
        {
            const auto chunk = file.substr (place, 8 + length + length % 2);
            kept.append (chunk.data(), chunk.size());
        }
        place += 8 + length + length % 2;
    }
    return kept;
}

bool isPlausible (const juce::AudioFormatReader& reader)
{
    return reader.numChannels >= 1 && reader.numChannels <= maxChannels && reader.bitsPerSample >= 8
           && reader.bitsPerSample <= 32 && reader.sampleRate >= 8000.0 && reader.sampleRate <= 768000.0
           && reader.lengthInSamples >= 1 && static_cast<double> (reader.lengthInSamples) <= 5.0 * reader.sampleRate;
}

} // namespace

std::optional<DecodedIr> decodeIr (const void* bytes, std::size_t size)
{
    juce::AudioFormatManager formats;
    formats.registerFormat (new juce::WavAudioFormat, true);
    formats.registerFormat (new juce::AiffAudioFormat, false);

    const auto file = withoutExtras ({ static_cast<const char*> (bytes), size });
    const std::unique_ptr<juce::AudioFormatReader> reader (
        formats.createReaderFor (std::make_unique<juce::MemoryInputStream> (file, false)));
    if (reader == nullptr || ! isPlausible (*reader))
        return std::nullopt;

    juce::AudioBuffer<float> buffer (1, static_cast<int> (reader->lengthInSamples));
    if (! reader->read (&buffer, 0, buffer.getNumSamples(), 0, true, false))
        return std::nullopt;

    const auto* samples = buffer.getReadPointer (0);
    DecodedIr ir { { samples, samples + buffer.getNumSamples() }, reader->sampleRate };
    if (! std::all_of (
            ir.samples.begin(), ir.samples.end(), [] (float sample) { return std::abs (sample) <= loudestSample; }))
        return std::nullopt;
    return ir;
}

} // namespace wrenamp
