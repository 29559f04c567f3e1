#include "panel/effects/DriveBlock.h"

#include "engine/AmpProcessor.h"
#include "engine/ParameterIds.h"

namespace wrenamp
{

DriveBlock::DriveBlock (AmpProcessor& amp) : BlockFrame ("DRIVE", Kind::effect)
{
    attachPower (*amp.parameters.getParameter (ids::driveOn));
}

} // namespace wrenamp
