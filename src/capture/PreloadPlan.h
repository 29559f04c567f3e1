#pragma once

#include "capture/DialPlan.h"
#include "capture/RigModels.h"

#include <string>
#include <vector>

// Which captures of a device are worth having, with what is known of them by now.

namespace mossgate::rigplayer
{

/** Plans the dial without the captures that turned out to be broken, as if they had never been made; unless there is
    nothing else to play.
*/
DialPlan planPlayable (const wrenamp::device::PackEntry& entry,
                       const Choices& choices,
                       const std::string& dialName,
                       const RigModels& models);

/** The models that the player may need next: for the whole way of the dial, and then for the other options, as far as
    there is room for them. Those for the dial's present position come first.
*/
std::vector<SideModel> modelsAhead (const wrenamp::device::PackEntry& entry,
                                    const Choices& choices,
                                    const Dial& dial,
                                    const DialSettings& settings,
                                    const RigModels& models);

} // namespace mossgate::rigplayer
