#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** One view of what the device does to the sound. */
class DeviceScope final : public juce::Component
{
public:
    DeviceScope() = default;
};

} // namespace wrenamp
