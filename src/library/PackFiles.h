#pragma once

#include "library/DeviceLibrary.h"

namespace wrenamp::device
{

/** A folder with a "rig.json" in it, or a ".wrenrig.zip" archive. */
bool isRigPack (const juce::File&);

/** Whether the name is that of a single capture, .nam or .vodo. */
bool isNamedLikeCapture (const juce::File&);

/** A single capture. */
bool isLooseCapture (const juce::File&);

/** An entry that knows no more than where its files lie; enough to read them. */
DeviceLibrary::Pack packAt (const juce::File&);

struct Manifest
{
    DeviceLibrary::Rig rig;
    bool ok = false;  // whether the pack can be played
    std::string hash; // of the whole text
};

/** The pack's "rig.json"; a missing one is empty and not ok. */
Manifest readManifest (const DeviceLibrary::Pack&);

} // namespace wrenamp::device
