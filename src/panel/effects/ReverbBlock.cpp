#include "panel/effects/ReverbBlock.h"

#include "engine/AmpProcessor.h"
#include "engine/ParameterIds.h"

namespace wrenamp
{

ReverbBlock::ReverbBlock (AmpProcessor& amp) : BlockFrame ("Reverb", Kind::effect)
{
    attachPower (*amp.parameters.getParameter (ids::reverbOn));
}

} // namespace wrenamp
