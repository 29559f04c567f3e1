#pragma once

#include "panel/pages/TableRow.h"

namespace wrenamp
{

struct DeviceRows
{
    std::vector<TableRow> shipped, added; // with the program, and by the player
};

/** One row for each physical device in the packs. */
DeviceRows deviceRows (const juce::Array<device::DeviceLibrary::Pack>&);

} // namespace wrenamp
