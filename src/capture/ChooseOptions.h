#pragma once

#include "capture/DialPlan.h"

#include <optional>
#include <string>

namespace mossgate::rigplayer
{

/** The options of the capture to play when the player's selectors stand on `wanted`. Groups that are not among them
    have no switch and stand on their defaults, and the steps of the dial do not count, since it finds its own.

    Many packs lack some combinations. A capture that contradicts no selector goes first; one that does not name a
    selector does not contradict it. Where there is none, the selector that was turned has its way, or the channel after
    a load. Nothing when the turned one stands on an option that was never captured.
*/
std::optional<Choices> chooseOptions (const wrenamp::device::PackEntry& entry,
                                      const std::string& dialName,
                                      const Choices& wanted,
                                      const std::string& turned = {});

} // namespace mossgate::rigplayer
