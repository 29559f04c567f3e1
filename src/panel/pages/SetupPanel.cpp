#include "panel/pages/SetupPanel.h"

namespace wrenamp
{

SetupPanel::SetupPanel (AmpProcessor&) {}

} // namespace wrenamp
