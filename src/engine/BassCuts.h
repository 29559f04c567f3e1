#pragma once

#include "dsp/CutFilter.h"
#include "engine/ChainSettings.h"

namespace wrenamp
{

inline double bassLowCutHz (const ChainSettings& settings) noexcept
{
    return settings.bassHpf > 0 ? settings.bassHpfHz4 : settings.bassHpfHz5;
}

/** Between the stages of a bass: far below its lowest string, for what the stages themselves bring up. */
inline dsp::CutFilter::Settings bassRumbleCut (const ChainSettings& settings) noexcept
{
    return { .highPassOn = settings.bassHpfOn, .highPassHz = bassLowCutHz (settings) / 3.0 };
}

/** Behind the cabinet of a bass: the cuts that the player sets. */
inline dsp::CutFilter::Settings bassOutputCuts (const ChainSettings& settings) noexcept
{
    return { .highPassOn = settings.bassHpfOn,
             .highPassHz = bassLowCutHz (settings),
             .lowPassOn = settings.bassLpfOn,
             .lowPassHz = settings.bassLpf > 0 ? settings.bassLpfHzSlap : settings.bassLpfHzFingers };
}

} // namespace wrenamp
