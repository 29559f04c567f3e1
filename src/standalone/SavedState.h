#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

namespace wrenamp
{

/** Where the player saves the first one: among the documents, or in the home folder of who has none. */
juce::File folderForStates();

/** Whether a file's content is a state that the amplifier takes over. */
bool isPlayable (const juce::MemoryBlock& content, const juce::AudioProcessor&);

/** Tells the player that the file holds none. */
void tellOfNoState (const juce::File&);

} // namespace wrenamp
