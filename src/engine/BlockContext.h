#pragma once

#include "engine/ChainMeters.h"
#include "engine/ChainSettings.h"
#include "engine/StageClock.h"

namespace wrenamp
{

/** Passed to each stage together with a block of audio. */
struct BlockContext
{
    const ChainSettings& settings;
    StageClock& clock;
    ChainMeters& meters;
};

} // namespace wrenamp
