#include "panel/cab/CabinetBlock.h"

#include "engine/AmpProcessor.h"
#include "engine/ParameterIds.h"

namespace wrenamp
{

CabinetBlock::CabinetBlock (AmpProcessor& amp) : BlockFrame ("Cab", Kind::device)
{
    attachPower (*amp.parameters.getParameter (ids::cabOn));
}

} // namespace wrenamp
