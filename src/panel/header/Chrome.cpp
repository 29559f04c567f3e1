#include "panel/header/Chrome.h"

namespace wrenamp
{

Chrome::Chrome (AmpProcessor&) {}

} // namespace wrenamp
