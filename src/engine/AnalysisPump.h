#pragma once

#include "analysis/Tuner.h"
#include "engine/Product.h"

namespace wrenamp
{
class SignalChain;
} // namespace wrenamp

namespace wrenamp::analysis
{

/** What the player has chosen for the tuner of this edition. */
Tuner::Settings readTunerSettings (const Product&);

/** Lets the processor's tuner hear the newest input. To be called at every tick; without a window it only rests. */
void pump (AmpProcessor&, const SignalChain&);

} // namespace wrenamp::analysis
