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

/** Measures the phase response of a capture at low frequencies and fits a delay, a polarity and up to two first-order
    all-pass filters to it. Returns nothing when the result is no better than the alignment stored in the pack, when the
    model fails, or once `stop` is set.

    Takes a fraction of a second. The stage must be prepared for one channel and must not be used for anything else,
    because test tones are played through it. */
[[nodiscard]] std::optional<mossgate::rigplayer::CleanMatch>
fitCapture (mossgate::nam::NamStage& stage,
            const std::string& modelName,
            double inputDb,
            const mossgate::rigplayer::Alignment& alignment,
            const std::atomic<bool>& stop);

} // namespace wrenamp::core
