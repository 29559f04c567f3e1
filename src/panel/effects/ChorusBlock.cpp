#include "panel/effects/ChorusBlock.h"

#include "engine/AmpProcessor.h"
#include "engine/ParameterIds.h"

namespace wrenamp
{

ChorusBlock::ChorusBlock (AmpProcessor& amp) : BlockFrame ("CHORUS", Kind::effect)
{
    attachPower (*amp.parameters.getParameter (ids::chorusOn));
}

} // namespace wrenamp
