#pragma once

#include <juce_graphics/juce_graphics.h>

#include <cstddef>

namespace wrenamp
{

/** Decodes a still WebP picture. An invalid image tells of any failure. */
juce::Image decodeDevicePicture (const void* data, std::size_t size);

/** Decodes a pack's picture: WebP, PNG or JPEG. An invalid image tells of any failure, and of a size that no photograph
    has. */
juce::Image readDevicePicture (const juce::MemoryBlock&);

} // namespace wrenamp
