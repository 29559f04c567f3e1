#pragma once

#include "kit/Menu.h"
#include "library/DeviceLibrary.h"

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** Returns a menu of all devices, with one item for each group of channels. `choose` is called with the index of the
    chosen device. */
Menu buildDeviceMenu (const AmpProcessor&, const std::function<void (int device)>& choose);

/** Returns the channel that plays when the group is chosen in the menu. */
int deviceForChannel (const AmpProcessor&, const device::DeviceLibrary::Group&);

/** Returns the group that has the device as one of its channels, or nullptr. */
const device::DeviceLibrary::Group* findChannelEntry (const device::DeviceLibrary::Listing&, int device);

} // namespace wrenamp
