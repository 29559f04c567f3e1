#include "panel/status/TunerStrip.h"

namespace wrenamp
{

TunerStrip::TunerStrip (AmpProcessor&) {}

} // namespace wrenamp
