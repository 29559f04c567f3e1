#pragma once

#include <juce_core/juce_core.h>

#include <vector>

namespace wrenamp::core
{
class CapturedBlock;
}

namespace wrenamp
{

/** A control of the device that has a few named options instead of a dial. All texts are in capitals. */
struct DeviceChoice
{
    juce::String parameterId; // the parameter that stores the chosen option
    juce::String name;
    juce::StringArray options;
    juce::String tooltip;
    float step = 1.0f; // difference between the parameter's values for two neighbouring options
};

/** Returns the current device's selectors, as far as there are parameters for them. */
std::vector<DeviceChoice> selectorsOf (const core::CapturedBlock&);

/** Returns the current device's first two tone controls that have positions instead of a sweep. */
std::vector<DeviceChoice> toneSwitchesOf (const core::CapturedBlock&);

} // namespace wrenamp
