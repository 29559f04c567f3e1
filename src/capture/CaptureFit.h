#pragma once

#include "capture/Alignment.h"

#include <atomic>
#include <optional>

namespace mossgate::nam
{
class NamStage;
}

namespace wrenamp::core
{

/** Measures how the low end of a capture lies in time: plays low tones through the stage and searches for the delay,
    polarity and up to two first-order all-pass filters that explain its phase. Nothing comes back when that explains it
    no better than what the pack already says, when the model fails, or once `stop` is set.

    Takes a fraction of a second. The stage is used up by it: prepare one for this alone, for one channel.
*/
[[nodiscard]] std::optional<mossgate::rigplayer::CleanMatch>
fitCapture (mossgate::nam::NamStage& stage,
            const std::string& modelName,
            double inputDb,
            const mossgate::rigplayer::Alignment& alignment,
            const std::atomic<bool>& stop);

} // namespace wrenamp::core
