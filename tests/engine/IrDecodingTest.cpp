#include "engine/IrDecoding.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace wrenamp
{
namespace
{

juce::MemoryBlock chunk (const char* name, const juce::MemoryBlock& content, unsigned int claimed)
{
    juce::MemoryOutputStream stream;
    stream.write (name, 4);
    stream.writeInt (static_cast<int> (claimed));
    stream << content;
    return stream.getMemoryBlock();
}

/** A WAV file of 32-bit floats, or of silence in 16 bits when there is more than one channel. */
juce::MemoryBlock wav (const std::vector<float>& samples, int channels = 1, const juce::MemoryBlock& extra = {})
{
    const auto bytes = channels == 1 ? 4 : 2;
    juce::MemoryOutputStream format, data, file;
    for (const auto half : { channels == 1 ? 3 : 1, channels })
        format.writeShort (static_cast<short> (half));
    for (const auto word : { 48000, 48000 * bytes * channels })
        format.writeInt (word);
    for (const auto half : { bytes * channels, bytes * 8 })
        format.writeShort (static_cast<short> (half));
    for (const auto sample : samples)
        if (channels == 1)
            data.writeFloat (sample);
        else
            data.writeRepeatedByte (0, static_cast<std::size_t> (2 * channels));

    file << chunk ("fmt ", format.getMemoryBlock(), 16) << extra
         << chunk ("data", data.getMemoryBlock(), static_cast<unsigned int> (data.getDataSize()));
    juce::MemoryOutputStream riff;
    riff.write ("WAVE", 4);
    riff << file.getMemoryBlock();
    return chunk ("RIFF", riff.getMemoryBlock(), static_cast<unsigned int> (riff.getDataSize()));
}

TEST (IrDecoding, TakesWhatACabinetCanPlay)
{
    const std::vector<float> good { 1.0f, -0.5f, 0.25f };
    // The framework reserves room for as many markers as the chunk claims.
    const auto cue = chunk ("cue ", juce::MemoryBlock (4, true), 0x70000000);
    const auto note = chunk ("bext", juce::MemoryBlock (8, true), 8);
    const auto emptyFrames = chunk ("fmt ", juce::MemoryBlock (16, true), 16);

    const std::tuple<const char*, juce::MemoryBlock, bool> cases[] = {
        { "a plain file", wav (good), true },
        { "a quiet one", wav ({ 1e-9f, 0.0f }), true },
        { "one with notes", wav (good, 1, note), true },
        { "one with a second format, of frames without a size", wav (good, 1, emptyFrames), true },
        { "four channels", wav (good, 4), true },
        { "more channels than the framework can read", wav (good, 2881), false },
        { "markers that are not there", wav (good, 1, cue), false },
        { "a sample far beyond any cabinet", wav ({ 0.5f, 1e30f }), false },
        { "no number", wav ({ 0.5f, std::numeric_limits<float>::quiet_NaN() }), false },
        { "no samples", wav ({}), false },
    };
    for (const auto& [what, file, isPlayable] : cases)
        EXPECT_EQ (decodeIr (file.getData(), file.getSize()).has_value(), isPlayable) << what;

    const auto file = wav (good, 1, note);
    EXPECT_EQ (decodeIr (file.getData(), file.getSize())->samples, good);
}

} // namespace
} // namespace wrenamp
