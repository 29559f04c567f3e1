#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** The program as the desktop sees it. */
std::unique_ptr<juce::JUCEApplicationBase> createStandaloneApp();

} // namespace wrenamp
