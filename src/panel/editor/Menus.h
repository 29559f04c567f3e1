#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

/** The menus around the faceplate. `place` is in screen coordinates. */
namespace wrenamp
{

class AmpProcessor;

void showLimiterMenu (AmpProcessor&, juce::Component& block, juce::Point<int> place);

/** Lists the inputs of the sound device or, if there are none, the processor's two input channels. */
void showInputMenu (AmpProcessor&,
                    juce::Component& column,
                    juce::Point<int> place,
                    const std::function<void (juce::PopupMenu&)>& addDeviceInputs);

void showTunerMenu (AmpProcessor&, juce::Component& strip, juce::Point<int> place);

/** Adds optional blocks to the chain and removes them. */
void showChecklist (AmpProcessor&, juce::Component& button);

} // namespace wrenamp
