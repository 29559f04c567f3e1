#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

/** The menus around the faceplate. Places are those of the screen. */
namespace wrenamp
{

class AmpProcessor;

void showLimiterMenu (AmpProcessor&, juce::Component& block, juce::Point<int> place);

/** The sound device's inputs; without any, the two channels that a host hands over. */
void showInputMenu (AmpProcessor&,
                    juce::Component& column,
                    juce::Point<int> place,
                    const std::function<void (juce::PopupMenu&)>& addDeviceInputs);

void showTunerMenu (AmpProcessor&, juce::Component& strip, juce::Point<int> place);

/** Which of the optional blocks stand on the faceplate. */
void showChecklist (AmpProcessor&, juce::Component& button);

} // namespace wrenamp
