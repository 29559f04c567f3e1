#pragma once

#include "library/DeviceLibrary.h"

namespace wrenamp::device
{

/** Reads one file of a pack: a capture, a picture or the manifest. For a single capture file, `name` is ignored.
    Returns an empty block when the pack has no such file or when the name leads out of the pack. */
juce::MemoryBlock loadModelFile (const DeviceLibrary::Pack& pack, const juce::String& name);

} // namespace wrenamp::device
