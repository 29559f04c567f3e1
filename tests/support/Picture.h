#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <cmath>
#include <vector>

namespace wrenamp::test
{

/** Returns an image of the component as it looks on screen. */
inline juce::Image pictureOf (juce::Component& component, float scale = 1.0f)
{
    return component.createComponentSnapshot (component.getLocalBounds(), false, scale);
}

/** Finds the pixels with the hue of `colour`, for example those of a curve. Returns one range of rows for each column
    of the image: from the first to the last of these pixels. Ignores pixels whose saturation times brightness is less
    than `minIntensity` times the saturation of `colour`. */
inline std::vector<juce::Range<int>> rowsOf (const juce::Image& picture, juce::Colour colour, float minIntensity = 0.3f)
{
    std::vector<juce::Range<int>> rows (static_cast<std::size_t> (picture.getWidth()));
    for (int x = 0; x < picture.getWidth(); ++x)
        for (int y = 0; y < picture.getHeight(); ++y)
            if (const auto pixel = picture.getPixelAt (x, y);
                std::abs (pixel.getHue() - colour.getHue()) < 0.05f
                && pixel.getSaturation() * pixel.getBrightness() > minIntensity * colour.getSaturation())
            {
                auto& column = rows[static_cast<std::size_t> (x)];
                column = { column.isEmpty() ? y : column.getStart(), y + 1 };
            }
    return rows;
}

/** Returns the total height of the rows that rowsOf() finds in all columns. */
inline int colouredArea (const juce::Image& picture, juce::Colour colour)
{
    int area = 0;
    for (const auto& rows : rowsOf (picture, colour))
        area += rows.getLength();
    return area;
}

/** Writes the image as a PNG file to the folder "pictures" in the build folder, for visual checks. */
[[nodiscard]] inline bool savePicture (const juce::Image& picture, const juce::String& name)
{
    const auto binary = juce::File::getSpecialLocation (juce::File::currentExecutableFile);
    const auto file = binary.getParentDirectory().getSiblingFile ("pictures").getChildFile (name + ".png");
    if (file.getParentDirectory().createDirectory().failed() || (file.exists() && ! file.deleteFile()))
        return false;

    juce::FileOutputStream stream (file);
    return stream.openedOk() && juce::PNGImageFormat().writeImageToStream (picture, stream);
}

} // namespace wrenamp::test
