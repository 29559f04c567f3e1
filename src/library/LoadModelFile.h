#pragma once

#include "library/DeviceLibrary.h"

namespace wrenamp::device
{

/** Reads one file of a pack: a capture, a picture or the manifest. A single capture is read whatever the name. The
   block is empty when there is no such file inside the pack; names that lead out of it count as missing. */
juce::MemoryBlock loadModelFile (const DeviceLibrary::Pack& pack, const juce::String& name);

} // namespace wrenamp::device
