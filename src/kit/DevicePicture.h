#pragma once

#include <juce_graphics/juce_graphics.h>

#include <cstddef>

namespace wrenamp
{

/** Decodes a still WebP picture. An invalid image tells of any failure. */
juce::Image decodeDevicePicture (const void* data, std::size_t size);

} // namespace wrenamp
