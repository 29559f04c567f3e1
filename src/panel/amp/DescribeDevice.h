#pragma once

#include "library/DeviceLibrary.h"
#include "panel/scope/DeviceFace.h"

namespace wrenamp
{

/** Everything but the photo. The pack is null without a device, the record while none of its captures can play. */
DeviceFace describeDevice (const device::DeviceLibrary::Pack* pack, const device::DeviceLibrary::Device* record);

/** The picture that a pack brings; invalid when there is none. It is decoded once for as long as anybody shows it. */
juce::Image devicePhoto (const device::DeviceLibrary::Pack&);

} // namespace wrenamp
