#pragma once

#include "engine/ChainMeters.h"
#include "engine/ChainSettings.h"
#include "engine/StageClock.h"

namespace wrenamp
{

/** What goes through the chain with the sound of each block. */
struct ChainTurn
{
    const ChainSettings& settings;
    StageClock& clock;
    ChainMeters& meters;
};

} // namespace wrenamp
