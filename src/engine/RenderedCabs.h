#pragma once

#include "cabir/CabRender.h"

namespace wrenamp
{

/** Cache of the cabinets that were rendered since the program started, by the text of their design. Thread-safe. */
CabJobRefs findRenderedCab (const juce::String& designText); // empty when it is not in the cache
void keepRenderedCab (const juce::String& designText, const CabJobRefs&);

} // namespace wrenamp
