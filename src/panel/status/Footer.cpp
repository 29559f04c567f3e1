#include "panel/status/Footer.h"

namespace wrenamp
{

Footer::Footer (AmpProcessor&) {}

} // namespace wrenamp
