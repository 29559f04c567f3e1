#include "panel/scope/DeviceScope.h"

namespace wrenamp
{

} // namespace wrenamp
