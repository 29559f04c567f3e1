#include "panel/amp/CapturedBlockPanel.h"

#include "engine/AmpProcessor.h"
#include "engine/ParameterIds.h"

namespace wrenamp
{

CapturedBlockPanel::CapturedBlockPanel (AmpProcessor& amp) : BlockFrame ("Amp", Kind::device)
{
    attachPower (*amp.parameters.getParameter (ids::preampOn));
}

} // namespace wrenamp
