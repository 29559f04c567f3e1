#pragma once

#include "kit/Menu.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>
#include <vector>

namespace wrenamp::params
{

/** The options of the parameters bass_hpf and bass_lpf, which select one of two stored corner frequencies. */
enum class BassHpf
{
    fiveString,
    fourString
};

enum class BassLpf
{
    fingers,
    slap
};

} // namespace wrenamp::params

/** Functions to build the blocks' settings menus, with items that show and set parameters. A parameter that the edition
    does not have reads as 0, and its items do nothing. */
namespace wrenamp::bass
{

using wrenamp::Menu;
using Parameters = juce::AudioProcessorValueTreeState;
using ValueText = std::function<juce::String (float)>;

juce::String formatHz (float);
juce::String formatMs (float);
juce::String formatPercent (float);
/** Shows one decimal, but only for values that are not whole. */
juce::String formatShort (float);

/** Shows the menu at the component, unless it is empty. The chosen item does nothing if the component is gone. */
void show (Menu, juce::Component* target);

/** Adds an item for a switch. Choosing it sets the opposite of its tick, even if the parameter has changed since. */
void addToggle (Menu&, juce::PopupMenu& items, Parameters&, const juce::String& id, const juce::String& text);

/** Adds a submenu with the options of a choice parameter. Does nothing for other parameters. */
void addChoices (Menu&, Parameters&, const juce::String& id, const juce::String& title);

/** Adds an item for each value. With ticks, a current value that is not in the list gets an item of its own. The hook
    is called after a choice. */
void addSteps (Menu&,
               juce::PopupMenu& items,
               Parameters&,
               const juce::String& id,
               const std::vector<float>& values,
               const ValueText&,
               bool withTicks,
               std::function<void()> hook = {});

void addStepsSubmenu (Menu&,
                      Parameters&,
                      const juce::String& id,
                      const juce::String& title,
                      const std::vector<float>& values,
                      const ValueText&);

/** Adds "RESET" for all parameters with one of these prefixes, except for switches and the choice of a device. */
void addReset (Menu&, Parameters&, const juce::StringArray& prefixes);

/** Add the corner frequencies of a bass edition's high-pass or low-pass. Choosing one also switches the filter on. */
void addHpf (Menu&, juce::PopupMenu& items, Parameters&);
void addLpf (Menu&, juce::PopupMenu& items, Parameters&);

} // namespace wrenamp::bass
