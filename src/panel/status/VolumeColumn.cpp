#include "panel/status/VolumeColumn.h"

namespace wrenamp
{

VolumeColumn::VolumeColumn (AmpProcessor&, Side) {}

} // namespace wrenamp
