#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

#include <memory>
#include <optional>
#include <vector>

namespace wrenamp
{

/** Opens a WAV or AIFF file that anybody may have made; null when there is no sound in it that can be played. The
   reader offers the frames that the file really holds, of up to 64 channels. */
std::unique_ptr<juce::AudioFormatReader> openSound (std::unique_ptr<juce::InputStream> file);

/** The sound of an impulse-response file: its first channel. */
struct DecodedIr
{
    std::vector<float> samples;
    double sampleRate = 48000.0;
};

// WAV and AIFF files of up to five seconds at 8 to 768 kHz; nothing else is a cabinet.
std::optional<DecodedIr> decodeIr (const void* bytes, std::size_t size);

} // namespace wrenamp
