#pragma once

#include <juce_audio_devices/juce_audio_devices.h>
#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Decides which of a device's inputs reach the processor, and how. */
class InputPicker
{
public:
    virtual ~InputPicker() = default;

    /** Comes before the AudioProcessorPlayer learns of the device. */
    virtual void audioDeviceStarting (juce::AudioIODevice*) = 0;

    /** Fills every picked channel. Audio thread. */
    virtual void pickInputs (
        const float* const* deviceInputs, int numDeviceInputs, float* const* picked, int numPicked, int numSamples) = 0;
};

} // namespace wrenamp

/** The stand-alone program's choice among the inputs of the sound device. Message thread. */
namespace wrenamp::standaloneInputs
{

/** Puts the picker into the running holder. Without a holder, or with a picker in place, nothing happens. */
void install();

/** How many inputs of a device it takes to play what the player has picked there before. */
int numPickedInputs (const juce::String& deviceName);

/** For a device that goes by another name today. */
void takeOverPicks (const juce::String& oldName, const juce::String& newName);

/** Adds the device's inputs to a menu. False when there is nothing to choose from. */
bool addToMenu (juce::PopupMenu&);

} // namespace wrenamp::standaloneInputs
