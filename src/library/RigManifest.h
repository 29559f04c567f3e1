#pragma once

#include "library/DeviceLibrary.h"

#include <string_view>

namespace wrenamp::device
{

/** Parses a pack's "rig.json". For an invalid manifest, `ok` becomes false and the rig is empty. For a manifest without
    a chain, `ok` becomes false too, but the rig contains its texts. */
DeviceLibrary::Rig readRigJson (std::string_view text, bool& ok);

} // namespace wrenamp::device
