#pragma once

#include "library/DeviceLibrary.h"

#include <juce_graphics/juce_graphics.h>

#include <memory>
#include <utility>
#include <vector>

namespace wrenamp
{

/** One physical device that the installed packs hold captures of. */
struct TableRow
{
    juce::String maker, model, serial, designedIn, madeIn, capturedBy;
    juce::String identity;     // what tells it from another one of its model
    juce::String displayModel; // the model as shown
    juce::String entryName;    // of the library entry that it came from
    std::vector<int> years;    // ascending
    int captures = 0;
    std::vector<std::pair<int, juce::String>> channels; // by position
    juce::StringArray controls;
    std::shared_ptr<const device::DeviceLibrary::Pack> pack; // null when no pack of it has a picture
    juce::Image picture;
    bool pictureTried = false;
};

} // namespace wrenamp
