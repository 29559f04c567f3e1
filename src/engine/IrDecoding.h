#pragma once

#include <juce_core/juce_core.h>

#include <optional>
#include <vector>

namespace wrenamp
{

/** The sound of an impulse-response file: its first channel. */
struct DecodedIr
{
    std::vector<float> samples;
    double sampleRate = 48000.0;
};

// WAV and AIFF files of up to five seconds at 8 to 768 kHz; nothing else is a cabinet.
std::optional<DecodedIr> decodeIr (const void* bytes, std::size_t size);

} // namespace wrenamp
