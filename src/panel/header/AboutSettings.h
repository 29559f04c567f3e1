#pragma once

#include "kit/AboutPanel.h"

namespace wrenamp
{

struct Product;

/** What the About panel says about an edition. */
mossgate::appkit::AboutConfig aboutConfig (const Product&, bool isApplication);

} // namespace wrenamp
