#pragma once

#include "capture/DialPlan.h"
#include "capture/RigModels.h"

#include <string>
#include <vector>

// Plans which captures of a device can play and which are loaded in advance.

namespace mossgate::rigplayer
{

/** Does the same as planDial(), but leaves out captures that could not be loaded, unless no others match. */
DialPlan planPlayable (const wrenamp::device::PackEntry& entry,
                       const Choices& choices,
                       const std::string& dialName,
                       const RigModels& models);

/** Returns the models to be kept loaded, most urgent first: those for the dial's present position, for the rest of its
    range, and for other options, up to a limit. */
std::vector<SideModel> modelsToPreload (const wrenamp::device::PackEntry& entry,
                                        const Choices& choices,
                                        const Dial& dial,
                                        const DialSettings& settings,
                                        const RigModels& models);

} // namespace mossgate::rigplayer
