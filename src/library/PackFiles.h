#pragma once

#include "library/DeviceLibrary.h"

namespace wrenamp::device
{

/** Returns whether this is a device pack: a folder that contains a "rig.json", or a ".wrenrig.zip" archive. */
bool isRigPack (const juce::File&);

/** Returns whether the file name ends in .nam or .vodo. Does not check that the file exists. */
bool hasCaptureExtension (const juce::File&);

/** Returns whether this is an existing .nam or .vodo file. */
bool isLooseCapture (const juce::File&);

/** Returns an entry that only says where its files are. This is enough for loadModelFile(). */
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
