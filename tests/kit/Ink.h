#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

/** Returns the range of columns that contain pixels with an alpha above `faintest`. */
inline juce::Range<int> inkedColumns (const juce::Image& picture, int faintest = 0)
{
    juce::Range<int> ink;
    for (int x = 0; x < picture.getWidth(); ++x)
        for (int y = 0; y < picture.getHeight(); ++y)
            if (picture.getPixelAt (x, y).getAlpha() > faintest)
                ink = ink.isEmpty() ? juce::Range<int> (x, x + 1) : ink.getUnionWith ({ x, x + 1 });
    return ink;
}

} // namespace wrenamp
