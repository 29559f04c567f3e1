#include "panel/effects/DelayBlock.h"

#include "engine/AmpProcessor.h"
#include "engine/ParameterIds.h"

namespace wrenamp
{

DelayBlock::DelayBlock (AmpProcessor& amp) : BlockFrame ("Delay", Kind::effect)
{
    attachPower (*amp.parameters.getParameter (ids::delayOn));
}

} // namespace wrenamp
