#pragma once

#include "library/DeviceLibrary.h"

#include <string_view>

namespace wrenamp::device
{

/** Parses a pack's "rig.json". `ok` becomes false for an invalid manifest, which gives an empty rig, and for a manifest
    without a chain, which gives a rig with its texts only. */
DeviceLibrary::Rig readRigJson (std::string_view text, bool& ok);

} // namespace wrenamp::device
