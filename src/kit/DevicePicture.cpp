#include "kit/DevicePicture.h"

#include <webp/decode.h>

#include <utility>

namespace wrenamp
{
namespace
{

/** Memory for more than 64 megapixels is only ever claimed by a broken or hostile file. */
bool isPhotographSize (int width, int height)
{
    constexpr int longest = 16383; // that WebP has
    return width >= 1 && width <= longest && height >= 1 && height <= longest && width * height <= 1 << 26;
}

using Size = std::pair<int, int>; // width and height

Size readPngSize (juce::InputStream& in)
{
    in.setPosition (16); // the header's chunk comes first
    const auto width = in.readIntBigEndian();
    return { width, in.readIntBigEndian() };
}

Size readJpegSize (juce::InputStream& in)
{
    const auto readByte = [&in] { return static_cast<juce::uint8> (in.readByte()); };
    const auto readNumber = [&in] { return static_cast<juce::uint16> (in.readShortBigEndian()); };

    in.setPosition (2);
    while (! in.isExhausted())
    {
        if (readByte() != 0xff)
            continue;
        auto marker = readByte();
        while (marker == 0xff)
            marker = readByte();
        if (marker <= 0x01 || (marker >= 0xd0 && marker <= 0xd7))
            continue; // nothing follows

        const auto length = readNumber();
        if (marker >= 0xc0 && marker <= 0xcf && marker != 0xc4 && marker != 0xc8 && marker != 0xcc)
        {
            in.skipNextBytes (1);
            const auto height = readNumber();
            return { readNumber(), height };
        }
        in.skipNextBytes (length - 2);
    }
    return {};
}

void premultiply (juce::uint8* pixel, int numPixels)
{
    for (const auto* end = pixel + 4 * numPixels; pixel != end; pixel += 4)
    {
        const auto alpha = pixel[3];
        if (alpha == 255)
            continue;
        for (int channel = 0; channel < 3; ++channel)
            pixel[channel] = (juce::uint8) (alpha == 0 ? 0 : (pixel[channel] * alpha + 127) >> 8);
    }
}

} // namespace

juce::Image decodeDevicePicture (const void* data, std::size_t size)
{
    const auto* bytes = static_cast<const std::uint8_t*> (data);
    WebPBitstreamFeatures features;
    if (bytes == nullptr || WebPGetFeatures (bytes, size, &features) != VP8_STATUS_OK || features.has_animation != 0
        || ! isPhotographSize (features.width, features.height))
        return {};

    juce::Image image (juce::Image::ARGB, features.width, features.height, false);
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);

    // The framework hands out a picture without memory when there is not enough for a large one.
    if (pixels.data == nullptr)
        return {};

    // Its pixels lie in memory as the decoder writes them, blue first.
    static_assert (juce::PixelARGB::indexB == 0 && juce::PixelARGB::indexA == 3);
    if (WebPDecodeBGRAInto (
            bytes, size, pixels.data, (size_t) pixels.lineStride * (size_t) pixels.height, pixels.lineStride)
        == nullptr)
        return {};

    for (int row = 0; row < pixels.height; ++row)
        premultiply (pixels.getLinePointer (row), pixels.width);
    return image;
}

juce::Image readDevicePicture (const juce::MemoryBlock& bytes)
{
    if (auto picture = decodeDevicePicture (bytes.getData(), bytes.getSize()); picture.isValid())
        return picture;

    // The framework's decoders trust the size that a file claims, and write to memory that they did not get. Its GIF
    // decoder trusts more than that, and no photograph comes that way.
    juce::PNGImageFormat png;
    juce::JPEGImageFormat jpeg;
    for (const auto& [format, readSize] :
         { std::pair<juce::ImageFileFormat*, Size (*) (juce::InputStream&)> { &png, readPngSize },
           { &jpeg, readJpegSize } })
    {
        juce::MemoryInputStream in (bytes, false);
        if (! format->canUnderstand (in))
            continue;
        const auto [width, height] = readSize (in);
        if (! isPhotographSize (width, height))
            return {};
        in.setPosition (0);
        return format->decodeImage (in);
    }
    return {};
}

} // namespace wrenamp
