#pragma once

#include "analysis/Tuner.h"
#include "engine/Product.h"

namespace wrenamp
{

/** What the player has chosen for the tuner of this edition. */
analysis::Tuner::Settings readTunerSettings (const Product&);

} // namespace wrenamp
