#pragma once

#include <juce_core/juce_core.h>

#include <vector>

namespace mossgate::appkit::presetmenu
{

/** A place in the list of presets. */
struct Step
{
    enum Kind
    {
        none = 0,
        defaultState = 1,
        listed = 2, // item number `index`
        stored = 3  // the user's preset number `index`
    };

    int kind = none;
    int index = -1;

    bool operator== (const Step&) const = default;
};

/** All that can be loaded, in the order of the menu, and what is. */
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

/** The preset after (+1) or before (-1) the current one. The list is a ring that starts with the default state; from a
    preset that is not in it, both ways lead there. */
Step stepTarget (const Model&, int direction);

} // namespace mossgate::appkit::presetmenu
