#pragma once

#include <juce_graphics/juce_graphics.h>

#include <cstddef>

namespace wrenamp
{

/** Decodes a WebP picture without animation. Returns an invalid image on failure. */
juce::Image decodeDevicePicture (const void* data, std::size_t size);

/** Decodes the WebP, PNG or JPEG picture of a device pack. Returns an invalid image on failure or for a giant size. */
juce::Image readDevicePicture (const juce::MemoryBlock&);

} // namespace wrenamp
