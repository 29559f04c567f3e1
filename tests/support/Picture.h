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

/** Returns for each column of the image the rows from the first to the last pixel that has the hue of `colour`. Pixels
    whose intensity is below `faintest`, relative to that colour, are ignored. */
inline std::vector<juce::Range<int>> rowsOf (const juce::Image& picture, juce::Colour colour, float faintest = 0.3f)
{
    std::vector<juce::Range<int>> rows (static_cast<std::size_t> (picture.getWidth()));
    for (int x = 0; x < picture.getWidth(); ++x)
        for (int y = 0; y < picture.getHeight(); ++y)
            if (const auto pixel = picture.getPixelAt (x, y);
                std::abs (pixel.getHue() - colour.getHue()) < 0.05f
                && pixel.getSaturation() * pixel.getBrightness() > faintest * colour.getSaturation())
            {
                auto& column = rows[static_cast<std::size_t> (x)];
                column = { column.isEmpty() ? y : column.getStart(), y + 1 };
            }
    return rows;
}

/** Returns the total height of the rows that rowsOf() finds in all columns. */
inline int colouredArea (const juce::Image& picture, juce::Colour colour)
{
    int ink = 0;
    for (const auto& rows : rowsOf (picture, colour))
        ink += rows.getLength();
    return ink;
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
