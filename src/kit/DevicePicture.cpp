#include "kit/DevicePicture.h"

#include <webp/decode.h>

namespace wrenamp
{
namespace
{

bool isSide (int length)
{
    return length >= 1 && length <= 16383; // the longest that WebP has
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
        || ! isSide (features.width) || ! isSide (features.height))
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

} // namespace wrenamp
