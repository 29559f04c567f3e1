#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace wrenamp
{

/** Returns the folder in which the file dialog opens the first time: the user's documents, or the home folder if there
    is no such folder. */
juce::File folderForStates();

/** Returns true when this content of a file is a state that the amplifier can load. */
bool isPlayable (const juce::MemoryBlock& content, const juce::AudioProcessor&);

/** Shows a message that the file does not contain a state. */
void tellOfNoState (const juce::File&);

} // namespace wrenamp
