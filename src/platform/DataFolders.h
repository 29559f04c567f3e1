#pragma once

#include <juce_core/juce_core.h>

/** Where an edition keeps the user's files and finds the installed ones, by its code name. */
namespace wrenamp::platform
{

/** The amp data folder: settings, presets, devices, impulse responses. Nothing is created here. */
juce::File userDataRoot (const juce::String& productCode);

/** A folder in there, created when missing. Who writes to it finds out whether that worked. */
juce::File userFolder (const juce::String& productCode, const juce::String& name);

/** The user's impulse responses; created when missing. */
juce::File irFolder (const juce::String& productCode);

/** The places where installed content is looked for, the best one first. */
juce::Array<juce::File> factoryFolderCandidates (const juce::String& productCode);

/** For tools that must not depend on what is installed: this folder takes the place of all candidates. */
void useFactoryFolder (const juce::File&);

/** The installed content. The folder may not exist. */
juce::File factoryFolder (const juce::String& productCode);

/** What of the installed content this edition may use, as paths inside the Factory folder; empty without a set list. */
juce::StringArray loadFactorySet (const juce::File& factoryFolder, const juce::String& productCode);

/** Where an impulse response lies inside the Factory folder, and its name in the set list. */
juce::String irResourcePath (const juce::String& category, const juce::String& fileName);

} // namespace wrenamp::platform
