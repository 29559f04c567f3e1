#pragma once

#include "library/DeviceLibrary.h"

#include <string_view>

namespace wrenamp::device
{

/** Reads a pack's "rig.json". `ok` tells whether the pack can be played; a refused manifest gives an empty rig, one
    without a chain only its texts. */
DeviceLibrary::Rig readRigJson (std::string_view text, bool& ok);

} // namespace wrenamp::device
