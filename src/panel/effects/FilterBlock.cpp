#include "panel/effects/FilterBlock.h"

#include "engine/AmpProcessor.h"
#include "engine/ParameterIds.h"

namespace wrenamp
{

FilterBlock::FilterBlock (AmpProcessor& amp) : BlockFrame ("ENVELOPE", Kind::effect)
{
    attachPower (*amp.parameters.getParameter (ids::filterOn));
}

} // namespace wrenamp
