#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

/** Adds font fallback to a typeface: letters that it lacks are taken from the system's fonts. */
juce::Typeface::Ptr withFontFallback (juce::Typeface::Ptr);

} // namespace wrenamp
