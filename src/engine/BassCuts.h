#pragma once

#include "dsp/CutFilter.h"
#include "engine/ChainSettings.h"

namespace wrenamp
{

inline double bassLowCutHz (const ChainSettings& settings) noexcept
{
    return settings.bass.strings > 0 ? settings.bass.fourStringsHz : settings.bass.fiveStringsHz;
}

/** Rumble filter between the stages of a bass edition. Its corner is a third of the player's low cut, so that it
    removes only what the stages themselves add below the notes. */
inline dsp::CutFilter::Settings bassRumbleCut (const ChainSettings& settings) noexcept
{
    return { .highPassOn = settings.bass.highPassOn, .highPassHz = bassLowCutHz (settings) / 3.0 };
}

/** The player's low and high cut, applied after the cabinet of a bass edition. */
inline dsp::CutFilter::Settings bassOutputCuts (const ChainSettings& settings) noexcept
{
    return { .highPassOn = settings.bass.highPassOn,
             .highPassHz = bassLowCutHz (settings),
             .lowPassOn = settings.bass.lowPassOn,
             .lowPassHz = settings.bass.style > 0 ? settings.bass.slapHz : settings.bass.fingersHz };
}

} // namespace wrenamp
