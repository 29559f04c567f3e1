#include "engine/IrDecoding.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string_view>
#include <utility>

namespace wrenamp
{

namespace
{

// 60 dB above full scale, far more than any cabinet has. Larger values could overflow in later calculations.
constexpr float loudestSample = 1000.0f;

constexpr int headerSize = 12; // RIFF or FORM, the size, and WAVE or AIFF

/** The parts of an audio file that are needed to play it. */
struct AudioData
{
    char header[headerSize] = {};
    juce::MemoryBlock format;
    juce::Range<juce::int64> samples; // their bytes in the file

    std::string_view kind() const { return { header, 4 }; }
    bool isAiff() const { return kind() == "FORM"; }

    juce::int64 intAt (const char* bytes) const
    {
        return isAiff() ? juce::ByteOrder::bigEndianInt (bytes) : juce::ByteOrder::littleEndianInt (bytes);
    }
};

AudioData findAudioData (juce::InputStream& file)
{
    constexpr int maxChunks = 1000;           // usual files have a dozen, and each costs a disk access
    constexpr juce::int64 longestFormat = 40; // JUCE reads no further

    AudioData audio;
    file.read (audio.header, headerSize);
    const auto isAiff = audio.isAiff();
    const auto isLarge = audio.kind() == "RF64"; // more than 4 GB: the real lengths are in a "ds64" chunk
    const auto size = file.getTotalLength();
    // After an interrupted recording, the size in the header is too small. So it limits only where a chunk may begin,
    // not where it may end.
    const auto end = isLarge ? size : std::min (size, 8 + audio.intAt (audio.header + 4));

    juce::int64 ds64DataLength = 0;
    juce::int64 position = headerSize;
    for (int i = 0; i < maxChunks && position < end && (audio.format.isEmpty() || audio.samples.isEmpty()); ++i)
    {
        char chunk[8] = {};
        file.setPosition (position);
        file.read (chunk, 8);
        position += 8;
        const std::string_view name (chunk, 4);
        auto length = audio.intAt (chunk + 4);

        if (name == "ds64" && isLarge)
        {
            file.skipNextBytes (8);
            ds64DataLength = juce::jlimit<juce::int64> (0, size, file.readInt64());
        }
        else if (name == (isAiff ? "COMM" : "fmt ") && audio.format.isEmpty())
        {
            file.readIntoMemoryBlock (audio.format, static_cast<ssize_t> (std::min (length, longestFormat) / 2 * 2));
        }
        else if (name == (isAiff ? "SSND" : "data"))
        {
            if (ds64DataLength > 0)
                length = ds64DataLength;
            // In an AIFF file two 4-byte numbers come first. The first is the gap between them and the samples.
            file.read (chunk, 4);
            const auto gap = isAiff ? 8 + audio.intAt (chunk) : 0;
            audio.samples = { position + gap, std::max (position + gap, std::min (position + length, size)) };
        }
        position += length + length % 2;
    }
    return audio;
}

/** Creates the header of a file that holds only these samples. Returns an empty block when they are not playable. */
juce::MemoryBlock headerFor (AudioData audio)
{
    // JUCE reads the samples in small pieces, and would loop forever if a frame were larger than one piece. The time
    // that JUCE needs to name the channels also grows with the square of their number.
    constexpr int maxChannels = 64;

    const auto isAiff = audio.isAiff();
    if (audio.format.getSize() < (isAiff ? 18 : 16))
        return {};

    auto* const format = static_cast<char*> (audio.format.getData());
    const auto channels =
        isAiff ? juce::ByteOrder::bigEndianShort (format) : juce::ByteOrder::littleEndianShort (format + 2);
    const auto bits =
        isAiff ? juce::ByteOrder::bigEndianShort (format + 6) : juce::ByteOrder::littleEndianShort (format + 14);
    // With other bit depths JUCE reads nothing, and the buffer would play uninitialised memory.
    if (channels < 1 || channels > maxChannels || (bits != 8 && bits != 16 && bits != 24 && bits != 32))
        return {};

    const auto frames = audio.samples.getLength() / (channels * bits / 8);
    if (frames < 1 || audio.samples.getLength() > std::numeric_limits<int>::max() - 100)
        return {};

    juce::MemoryOutputStream header;
    const auto writeInt = [&] (juce::int64 number)
    { isAiff ? header.writeIntBigEndian (static_cast<int> (number)) : header.writeInt (static_cast<int> (number)); };

    const auto gap = isAiff ? 8 : 0;
    const auto formatSize = static_cast<juce::int64> (audio.format.getSize());
    header.write (isAiff ? "FORM" : "RIFF", 4);
    writeInt (4 + 8 + formatSize + 8 + gap + audio.samples.getLength());
    header.write (audio.header + 8, 4);
    header.write (isAiff ? "COMM" : "fmt ", 4);
    writeInt (formatSize);
    if (isAiff)
    {
        // This chunk also holds the number of frames.
        header.write (format, 2);
        writeInt (std::min (frames, audio.intAt (format + 2)));
        header.write (format + 6, audio.format.getSize() - 6);
    }
    else
        header << audio.format;
    header.write (isAiff ? "SSND" : "data", 4);
    writeInt (gap + audio.samples.getLength());
    header.writeRepeatedByte (0, static_cast<std::size_t> (gap));
    return header.getMemoryBlock();
}

/** Presents a file as if it held only its format and its samples, in this order. JUCE trusts the sizes in other chunks:
    a few bytes can announce thousands of markers or gigabytes of text. */
class PlainFile final : public juce::InputStream
{
public:
    PlainFile (std::unique_ptr<juce::InputStream> wholeFile,
               juce::MemoryBlock newHeader,
               juce::Range<juce::int64> sampleBytes)
        : file (std::move (wholeFile)), header (std::move (newHeader)), samples (sampleBytes)
    {
    }

    juce::int64 getTotalLength() override { return headerLength() + samples.getLength(); }
    bool isExhausted() override { return position >= getTotalLength(); }
    juce::int64 getPosition() override { return position; }

    bool setPosition (juce::int64 newPosition) override
    {
        position = juce::jlimit<juce::int64> (0, getTotalLength(), newPosition);
        return true;
    }

    int read (void* destination, int size) override
    {
        const auto isHeader = position < headerLength();
        const auto left = (isHeader ? headerLength() : getTotalLength()) - position;
        auto count = static_cast<int> (std::min<juce::int64> (size, left));
        if (isHeader)
            header.copyTo (destination, static_cast<int> (position), static_cast<std::size_t> (count));
        else if (count > 0)
            count = file->setPosition (samples.getStart() + position - headerLength()) ? file->read (destination, count)
                                                                                       : 0;
        position += count;
        return count;
    }

private:
    juce::int64 headerLength() const { return static_cast<juce::int64> (header.getSize()); }

    const std::unique_ptr<juce::InputStream> file;
    const juce::MemoryBlock header;
    const juce::Range<juce::int64> samples;
    juce::int64 position = 0;
};

} // namespace

std::unique_ptr<juce::AudioFormatReader> openAudioFile (std::unique_ptr<juce::InputStream> file)
{
    const auto audio = findAudioData (*file);
    auto header = headerFor (audio);
    if (header.isEmpty())
        return nullptr;

    auto plain = std::make_unique<PlainFile> (std::move (file), std::move (header), audio.samples);
    std::unique_ptr<juce::AudioFormatReader> reader (
        audio.isAiff() ? juce::AiffAudioFormat().createReaderFor (plain.release(), true)
                       : juce::WavAudioFormat().createReaderFor (plain.release(), true));
    const auto isPlayable = reader != nullptr && reader->lengthInSamples > 0
                            && (! reader->usesFloatingPointData || reader->bitsPerSample == 32);
    return isPlayable ? std::move (reader) : nullptr;
}

std::optional<DecodedIr> decodeIr (const void* bytes, std::size_t size)
{
    const auto reader = openAudioFile (std::make_unique<juce::MemoryInputStream> (bytes, size, false));
    if (reader == nullptr || reader->sampleRate < 8000.0 || reader->sampleRate > 768000.0
        || static_cast<double> (reader->lengthInSamples) > 5.0 * reader->sampleRate)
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
