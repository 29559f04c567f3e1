#pragma once

#include "kit/Menu.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>
#include <vector>

namespace wrenamp::params
{

/** The choices of bass_hpf and bass_lpf: which of two stored frequencies is in use. */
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

/** What the blocks build their settings menus from: items that show parameters and write them. A parameter that the
    edition lacks reads as 0, and its items do nothing. */
namespace wrenamp::bass
{

using wrenamp::Menu;
using Parameters = juce::AudioProcessorValueTreeState;
using ValueText = std::function<juce::String (float)>;

juce::String formatHz (float);
juce::String formatMs (float);
juce::String formatPercent (float);
/** With one decimal only where there is a fraction. */
juce::String formatShort (float);

/** At the component, which the chosen item needs alive. An empty menu is not shown. */
void show (Menu, juce::Component* target);

/** Sets the opposite of what its tick shows. */
void addToggle (Menu&, juce::PopupMenu& items, Parameters&, const juce::String& id, const juce::String& text);

/** A submenu with the options of a choice parameter; nothing for any other. */
void addChoices (Menu&, Parameters&, const juce::String& id, const juce::String& title);

/** Values to choose from. With ticks, a value between them has a line of its own. The hook runs after a choice. */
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

/** "RESET" for all settings whose names begin with one of these; switches stay as they are. */
void addReset (Menu&, Parameters&, const juce::StringArray& beginnings);

/** The frequencies of a bass's cuts. Choosing one also switches the cut on. */
void addHpf (Menu&, juce::PopupMenu& items, Parameters&);
void addLpf (Menu&, juce::PopupMenu& items, Parameters&);

} // namespace wrenamp::bass
