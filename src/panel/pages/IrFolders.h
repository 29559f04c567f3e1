#pragma once

#include <juce_core/juce_core.h>

/** File operations on the user's impulse response library. All of them refuse files outside the library. */
namespace wrenamp::irfolders
{

/** Returns the files that are in the library, without duplicates. Files inside a folder that is also listed are left
    out, since they move with the folder. */
juce::Array<juce::File> topmostFiles (const juce::File& library, const juce::Array<juce::File>& files);

/** Returns false if the file is already there, or if a folder would move into itself. */
bool canMove (const juce::File& file, const juce::File& destination);

/** Returns the files that moveInto() would move. */
juce::Array<juce::File>
movableFiles (const juce::File& library, const juce::Array<juce::File>& files, const juce::File& destination);

/** Returns true if at least one file has moved. If a name is taken, a number is added to it. */
[[nodiscard]] bool
moveInto (const juce::File& library, const juce::Array<juce::File>& files, const juce::File& destination);

[[nodiscard]] bool makeFolder (const juce::File& library, const juce::File& parent, const juce::String& name);

/** Returns the renamed folder, or an empty File if the name is invalid or taken. */
[[nodiscard]] juce::File rename (const juce::File& library, const juce::File& folder, const juce::String& newName);

[[nodiscard]] bool remove (const juce::File& library, const juce::File& file);

} // namespace wrenamp::irfolders
