#pragma once

#include <juce_core/juce_core.h>

/** What the player may do to the folders of the impulse-response library. Nothing here leaves the library. */
namespace wrenamp::irfolders
{

/** The files of the library among these, each once and without those that lie in a folder that is among them too: they
    go with it. */
juce::Array<juce::File> topmostFiles (const juce::File& library, const juce::Array<juce::File>& files);

/** False for what is there already, and for a folder into itself. */
bool canMove (const juce::File& file, const juce::File& destination);

/** The files that would move if they were dropped on the destination. */
juce::Array<juce::File>
movableFiles (const juce::File& library, const juce::Array<juce::File>& files, const juce::File& destination);

/** True when at least one file has moved. A name that is taken gets a number. */
[[nodiscard]] bool
moveInto (const juce::File& library, const juce::Array<juce::File>& files, const juce::File& destination);

[[nodiscard]] bool makeFolder (const juce::File& library, const juce::File& parent, const juce::String& name);

/** The folder under its new name, or no file when it can't have that name. */
[[nodiscard]] juce::File rename (const juce::File& library, const juce::File& folder, const juce::String& newName);

[[nodiscard]] bool remove (const juce::File& library, const juce::File& file);

} // namespace wrenamp::irfolders
