#include "panel/effects/CompBlock.h"

#include "engine/AmpProcessor.h"
#include "engine/ParameterIds.h"

namespace wrenamp
{

CompBlock::CompBlock (AmpProcessor& amp) : BlockFrame ("COMP", Kind::effect)
{
    attachPower (*amp.parameters.getParameter (ids::compOn));
}

} // namespace wrenamp
