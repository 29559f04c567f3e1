#include "kit/DevicePicture.h"

#include <png.h>
#include <turbojpeg.h>
#include <webp/decode.h>

#include <memory>

namespace wrenamp
{
namespace
{

/** Returns false for more than 64 megapixels, so that a broken or hostile file can't use up the memory. */
bool isSupportedSize (int width, int height)
{
    constexpr int longest = 16383; // limit of the WebP format
    return width >= 1 && width <= longest && height >= 1 && height <= longest && width * height <= 1 << 26;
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

/** Creates an image and calls `decode` to fill it with BGRA pixels. `decode` returns whether it succeeded. */
template <typename Decoder>
juce::Image decoded (int width, int height, Decoder&& decode)
{
    if (! isSupportedSize (width, height))
        return {};

    juce::Image image (juce::Image::ARGB, width, height, true); // cleared, as a truncated file fills only a part
    const juce::Image::BitmapData pixels (image, juce::Image::BitmapData::writeOnly);

    // JUCE returns an image without pixels if there is not enough memory.
    if (pixels.data == nullptr)
        return {};

    // The decoders write BGRA pixels, which is JUCE's order, too.
    static_assert (juce::PixelARGB::indexB == 0 && juce::PixelARGB::indexA == 3);
    if (! decode (pixels))
        return {};

    for (int row = 0; row < height; ++row)
        premultiply (pixels.getLinePointer (row), width);
    return image;
}

juce::Image decodePng (const juce::MemoryBlock& bytes)
{
    png_image png {};
    png.version = PNG_IMAGE_VERSION;
    if (png_image_begin_read_from_memory (&png, bytes.getData(), bytes.getSize()) == 0)
        return {};

    png.format = PNG_FORMAT_BGRA;
    png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;
    const auto image =
        decoded (static_cast<int> (png.width),
                 static_cast<int> (png.height),
                 [&png] (const auto& pixels)
                 { return png_image_finish_read (&png, nullptr, pixels.data, pixels.lineStride, nullptr) != 0; });
    png_image_free (&png);
    return image;
}

juce::Image decodeJpeg (const juce::MemoryBlock& bytes)
{
    const std::unique_ptr<void, int (*) (tjhandle)> jpeg (tjInitDecompress(), tjDestroy);
    // Many intact photographs cause warnings.
    const auto isGood = [&jpeg] (int result) { return result == 0 || tjGetErrorCode (jpeg.get()) == TJERR_WARNING; };

    const auto* const data = static_cast<const unsigned char*> (bytes.getData());
    const auto size = static_cast<unsigned long> (bytes.getSize());
    int width = 0, height = 0, subsampling = 0, colours = 0;
    if (jpeg == nullptr
        || ! isGood (tjDecompressHeader3 (jpeg.get(), data, size, &width, &height, &subsampling, &colours)))
        return {};

    return decoded (width,
                    height,
                    [&] (const auto& pixels)
                    {
                        const auto stride = pixels.lineStride;
                        return isGood (tjDecompress2 (
                            jpeg.get(), data, size, pixels.data, width, stride, height, TJPF_BGRA, TJFLAG_LIMITSCANS));
                    });
}

} // namespace

juce::Image decodeDevicePicture (const void* data, std::size_t size)
{
    const auto* bytes = static_cast<const std::uint8_t*> (data);
    WebPBitstreamFeatures features;
    if (bytes == nullptr || WebPGetFeatures (bytes, size, &features) != VP8_STATUS_OK || features.has_animation != 0)
        return {};

    return decoded (features.width,
                    features.height,
                    [=] (const auto& pixels)
                    {
                        const auto room = (std::size_t) pixels.lineStride * (std::size_t) pixels.height;
                        return WebPDecodeBGRAInto (bytes, size, pixels.data, room, pixels.lineStride) != nullptr;
                    });
}

juce::Image readDevicePicture (const juce::MemoryBlock& bytes)
{
    // JUCE's own decoders continue after errors in broken files, and crash.
    auto picture = decodeDevicePicture (bytes.getData(), bytes.getSize());
    if (! picture.isValid())
        picture = decodePng (bytes);
    return picture.isValid() ? picture : decodeJpeg (bytes);
}

} // namespace wrenamp
