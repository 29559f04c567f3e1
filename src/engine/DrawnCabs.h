#pragma once

#include "cabir/CabRender.h"

namespace wrenamp
{

/** Cache of the cabinets that were rendered since the program started, by the text of their design. Thread-safe. */
CabJobRefs findDrawnCab (const juce::String& designText); // without a response when it is not in the cache
void keepDrawnCab (const juce::String& designText, const CabJobRefs&);

} // namespace wrenamp
