#pragma once

#include "analysis/Tuner.h"
#include "engine/Product.h"

namespace wrenamp
{
class SignalChain;
} // namespace wrenamp

namespace wrenamp::analysis
{

/** Returns the player's settings for the tuner of this edition. */
Tuner::Settings readTunerSettings (const Product&);

/** Passes the newest input to the processor's tuner. Call at every tick. The tuner is idle while it is switched off or
    no window is open. */
void pump (AmpProcessor&, const SignalChain&);

} // namespace wrenamp::analysis
