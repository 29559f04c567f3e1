#pragma once

#include "kit/ToggleSwitch.h"

#include <vector>

namespace wrenamp
{

/** The width of switches that stand below each other with their tracks in one line. */
int stackWidth (const std::vector<ToggleSwitch*>&);

void placeStack (const std::vector<ToggleSwitch*>&, juce::Rectangle<int> area);

} // namespace wrenamp
