#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

/** The menus around the faceplate. `position` is in screen coordinates. */
namespace wrenamp
{

class AmpProcessor;

void showLimiterMenu (AmpProcessor&, juce::Component& block, juce::Point<int> position);

/** Lists the inputs of the sound device or, if there are none, the processor's two input channels. */
void showInputMenu (AmpProcessor&,
                    juce::Component& column,
                    juce::Point<int> position,
                    const std::function<void (juce::PopupMenu&)>& addDeviceInputs);

void showTunerMenu (AmpProcessor&, juce::Component& strip, juce::Point<int> position);

/** Adds optional blocks to the chain and removes them. */
void showChecklist (AmpProcessor&, juce::Component& button);

} // namespace wrenamp
