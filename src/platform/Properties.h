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

juce::String writeProperties (const juce::StringPairArray& values);

/** Merges the values of this instance of the program with those that another instance has written to the file.
    Returns `theirs`, with the values in `changedNames` replaced by `mine`, or removed if `mine` does not contain
    them. If the file is damaged, the values that could not be read are taken from `mine`, too. */
juce::StringPairArray
mergeProperties (const juce::StringPairArray& mine, const Properties& theirs, const juce::StringArray& changedNames);

} // namespace wrenamp::platform
