#pragma once

#include <juce_audio_formats/juce_audio_formats.h>

#include <memory>
#include <optional>
#include <vector>

namespace wrenamp
{

/** Opens a WAV or AIFF file from an untrusted source. Returns null when the file holds no playable audio. The reader
    has up to 64 channels, and only the frames that the file really contains. */
std::unique_ptr<juce::AudioFormatReader> openAudioFile (std::unique_ptr<juce::InputStream> file);

/** The first channel of an impulse-response file. */
struct DecodedIr
{
    std::vector<float> samples;
    double sampleRate = 48000.0;
};

/** Decodes a WAV or AIFF file of up to five seconds at 8 to 768 kHz. Returns nullopt for anything else. */
std::optional<DecodedIr> decodeIr (const void* bytes, std::size_t size);

} // namespace wrenamp
