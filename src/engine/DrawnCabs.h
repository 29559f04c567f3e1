#pragma once

#include "cabir/CabRender.h"

namespace wrenamp
{

/** Cabinets that were drawn since the program started, by the text of their design. Any thread. */
CabJobRefs findDrawnCab (const juce::String& designText); // without a response when it is unknown
void keepDrawnCab (const juce::String& designText, const CabJobRefs&);

} // namespace wrenamp
