#pragma once

#include <juce_graphics/juce_graphics.h>

namespace wrenamp
{

/** The typeface, with letters of the system's fonts in place of those that it lacks: players name things in every
    language. */
juce::Typeface::Ptr withAllLetters (juce::Typeface::Ptr);

} // namespace wrenamp
