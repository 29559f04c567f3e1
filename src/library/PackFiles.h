#pragma once

#include "library/DeviceLibrary.h"

namespace wrenamp::device
{

/** Returns whether this is a rig pack: a folder that contains a "rig.json", or a ".wrenrig.zip" archive. */
bool isRigPack (const juce::File&);

/** Returns whether the file name ends in .nam or .vodo. The file need not exist. */
bool hasCaptureExtension (const juce::File&);

/** Returns whether this is an existing file with such a name. */
bool isLooseCapture (const juce::File&);

/** Returns an entry with only the location of its files, which is all that loadModelFile() needs. */
DeviceLibrary::Pack packAt (const juce::File&);

struct Manifest
{
    DeviceLibrary::Rig rig;
    bool ok = false;  // false when the manifest is invalid or has no chain
    std::string hash; // of the file's content
};

/** Returns the pack's "rig.json", cached until the file changes. For a missing file, `ok` is false. */
Manifest readManifest (const DeviceLibrary::Pack&);

} // namespace wrenamp::device
