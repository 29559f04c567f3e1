#pragma once

#include "engine/Product.h"

namespace wrenamp
{

/** Returns the edition that this program runs, without its editor, which the application adds. */
Product guitarEdition();

/** Returns the text of the cabinet design for new sessions, or an empty string when the program has none. */
juce::String defaultCabDesignToml();

} // namespace wrenamp
