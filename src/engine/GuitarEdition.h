#pragma once

#include "engine/Product.h"

namespace wrenamp
{

/** This program's edition. The application adds its editor; without that the processor runs without a window. */
Product guitarEdition();

/** The cabinet that a new session plays through, as a design text; empty when none ships with the program. */
juce::String defaultCabDesignToml();

} // namespace wrenamp
