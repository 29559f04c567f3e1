#pragma once

#include <juce_core/juce_core.h>

#include <string_view>

/** Functions for the values of a settings file. Its text is XML in the format of juce::PropertiesFile. */
namespace wrenamp::platform
{

struct Properties
{
    juce::StringPairArray values { false }; // with case-sensitive names
    bool isDamaged = false;                 // some values could not be read
};

Properties parseProperties (std::string_view text);

/** Returns the text for the settings file. */
juce::String propertiesToText (const juce::StringPairArray& values);

/** Merges the values of this instance of the program with those that another instance has written to the file. Returns
    `theirs`, but takes the values in `changedNames` from `mine`, and removes those that `mine` does not contain. If the
    file is damaged, the values that could not be read are taken from `mine`, too. */
juce::StringPairArray
mergeProperties (const juce::StringPairArray& mine, const Properties& theirs, const juce::StringArray& changedNames);

} // namespace wrenamp::platform
