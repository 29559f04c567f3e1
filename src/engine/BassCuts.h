#pragma once

#include "dsp/CutFilter.h"
#include "engine/ChainSettings.h"

namespace wrenamp
{

inline double bassLowCutHz (const ChainSettings& settings) noexcept
{
    return settings.bass.strings > 0 ? settings.bass.fourStringsHz : settings.bass.fiveStringsHz;
}

/** Between the stages of a bass: far below its lowest string, for what the stages themselves bring up. */
inline dsp::CutFilter::Settings bassRumbleCut (const ChainSettings& settings) noexcept
{
    return { .highPassOn = settings.bass.highPassOn, .highPassHz = bassLowCutHz (settings) / 3.0 };
}

/** Behind the cabinet of a bass: the cuts that the player sets. */
inline dsp::CutFilter::Settings bassOutputCuts (const ChainSettings& settings) noexcept
{
    return { .highPassOn = settings.bass.highPassOn,
             .highPassHz = bassLowCutHz (settings),
             .lowPassOn = settings.bass.lowPassOn,
             .lowPassHz = settings.bass.style > 0 ? settings.bass.slapHz : settings.bass.fingersHz };
}

} // namespace wrenamp
