#pragma once

#include "kit/ToggleSwitch.h"

#include <vector>

namespace wrenamp
{

/** Returns the width of a stack of switches whose tracks are aligned. */
int stackWidth (const std::vector<ToggleSwitch*>&);

void placeStack (const std::vector<ToggleSwitch*>&, juce::Rectangle<int> area);

} // namespace wrenamp
