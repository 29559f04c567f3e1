#pragma once

#include <juce_core/juce_core.h>

#include <vector>

namespace mossgate::appkit::presetmenu
{

/** A position in the list of presets. */
struct Step
{
    enum Kind
    {
        none = 0,
        defaultState = 1,
        listed = 2, // items[index] of the model
        stored = 3  // stored[index] of the model
    };

    int kind = none;
    int index = -1;

    bool operator== (const Step&) const = default;
};

/** All presets in the order of the menu, and the current one. */
struct Model
{
    struct Entry
    {
        int group = 0; // index into groups
        juce::String name {};

        bool operator== (const Entry&) const = default;
    };

    std::vector<juce::String> groups {};
    std::vector<Entry> items {};
    std::vector<juce::String> stored {};
    Step current {};
    juce::String currentName {};
    bool modified = false;
    juce::String defaultLabel { "Default" };
};

/** Returns the preset after (+1) or before (-1) the current one. The list wraps around, and starts with the default
    state. Returns the default state if the current preset is not in the list. */
Step stepTarget (const Model&, int direction);

} // namespace mossgate::appkit::presetmenu
