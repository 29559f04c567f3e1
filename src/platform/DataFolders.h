#pragma once

#include <juce_core/juce_core.h>

/** The folders of an edition: for the user's files and for the installed content. `productCode` is the edition's code
    name. */
namespace wrenamp::platform
{

/** Returns the folder for the user's settings, presets, devices and impulse responses. Does not create it. */
juce::File userDataRoot (const juce::String& productCode);

/** Returns a subfolder of userDataRoot() and creates it if necessary. Does not report when that fails. */
juce::File userFolder (const juce::String& productCode, const juce::String& name);

/** Returns the folder for the user's impulse responses and creates it if necessary. */
juce::File irFolder (const juce::String& productCode);

/** Returns the folders where installed content is searched for, in order of preference. */
juce::Array<juce::File> factoryFolderCandidates (const juce::String& productCode);

/** Makes factoryFolder() return this folder. For tools and tests that must not depend on the installed content. */
void useFactoryFolder (const juce::File&);

/** Returns the folder with the installed content. If there is none, the returned folder does not exist. */
juce::File factoryFolder (const juce::String& productCode);

/** Reads the edition's set list, which names the installed files that the edition may use. Returns their paths relative
    to the Factory folder, or an empty array when there is no set list. */
juce::StringArray loadFactorySet (const juce::File& factoryFolder, const juce::String& productCode);

/** Returns the path of an impulse response relative to the Factory folder. Set lists contain the same path. */
juce::String irResourcePath (const juce::String& category, const juce::String& fileName);

} // namespace wrenamp::platform
