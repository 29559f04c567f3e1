#pragma once

#include "library/DeviceLibrary.h"

#include <juce_graphics/juce_graphics.h>

#include <memory>
#include <utility>
#include <vector>

namespace wrenamp
{

/** A row of the device table: one physical device that was captured in one or more of the installed packs. */
struct TableRow
{
    juce::String maker, model, serial, designedIn, madeIn, capturedBy;
    juce::String identity;     // serial number, or else the pack's id or name; distinguishes devices of the same model
    juce::String displayModel; // the model as shown
    juce::String entryName;    // name of its first library entry
    std::vector<int> years;    // ascending
    int captures = 0;
    std::vector<std::pair<int, juce::String>> channels; // position in the library, and name
    juce::StringArray controls;
    std::shared_ptr<const device::DeviceLibrary::Pack> pack; // nullptr if none of its packs has a picture
    juce::Image picture;
    bool pictureRequested = false; // also true if it could not be read
};

} // namespace wrenamp
