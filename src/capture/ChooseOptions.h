#pragma once

#include "capture/DialPlan.h"

#include <optional>
#include <string>

namespace mossgate::rigplayer
{

/** Returns the settings of the capture that fits the selector positions `wanted` best. A control that is missing from
    `wanted` counts as set to its default. The dial is ignored here, because planDial() finds the captures for its
    steps.

    Many packs lack some combinations of options. A capture that contradicts no selector is preferred, and a capture
    without a setting for a selector does not contradict it. If there is no such capture, the selector `turned` takes
    precedence, or the channel if `turned` is empty. Returns nothing when no capture was made with the new option of the
    selector `turned`. */
std::optional<Choices> chooseOptions (const wrenamp::device::PackEntry& entry,
                                      const std::string& dialName,
                                      const Choices& wanted,
                                      const std::string& turned = {});

} // namespace mossgate::rigplayer
