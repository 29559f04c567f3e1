#pragma once

#include "library/DeviceLibrary.h"
#include "panel/scope/DeviceFace.h"

namespace wrenamp
{

/** Everything but the photo. The pack is null without a device, the record while none of its captures can play. */
DeviceFace describeDevice (const device::DeviceLibrary::Pack* pack, const device::DeviceLibrary::Device* record);

/** The picture that a pack brings; invalid when there is none. It is decoded once for as long as anybody shows it. */
juce::Image devicePhoto (const device::DeviceLibrary::Pack&);

inline juce::String textOf (const std::string& utf8)
{
    return juce::String::fromUTF8 (utf8.data(), static_cast<int> (utf8.size()));
}

} // namespace wrenamp
