#include "panel/status/DemoStrip.h"

namespace wrenamp
{

DemoStrip::DemoStrip (AmpProcessor&) {}

} // namespace wrenamp
