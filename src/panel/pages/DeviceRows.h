#pragma once

#include "panel/pages/TableRow.h"

namespace wrenamp
{

struct DeviceRows
{
    std::vector<TableRow> shipped, added; // shipped with the program, or added by the player
};

/** Returns one row for each physical device in the packs. */
DeviceRows deviceRows (const juce::Array<device::DeviceLibrary::Pack>&);

} // namespace wrenamp
