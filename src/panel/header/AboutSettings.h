#pragma once

#include "kit/AboutPanel.h"

namespace wrenamp
{

struct Product;

/** Returns the About panel's contents for an edition. */
mossgate::appkit::AboutConfig aboutConfig (const Product&, bool isApplication);

} // namespace wrenamp
