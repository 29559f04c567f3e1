#pragma once

#include "library/DeviceLibrary.h"
#include "panel/scope/DeviceFace.h"

namespace wrenamp
{

/** Collects what the panel shows about a device, except for the photo. Pass nullptr for `pack` if no device is
    selected, and for `device` if no captures are loaded. */
DeviceFace describeDevice (const device::DeviceLibrary::Pack* pack, const device::DeviceLibrary::Device* device);

/** Returns the pack's photo, or an invalid image if it has none. The decoded photo is cached while it is in use. */
juce::Image devicePhoto (const device::DeviceLibrary::Pack&);

} // namespace wrenamp
