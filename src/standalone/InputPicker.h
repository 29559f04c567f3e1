#pragma once

#include <juce_audio_devices/juce_audio_devices.h>
#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Selects and mixes the inputs of the sound device for the processor. */
class InputPicker
{
public:
    virtual ~InputPicker() = default;

    /** Called before the AudioProcessorPlayer gets the device. */
    virtual void audioDeviceStarting (juce::AudioIODevice*) = 0;

    /** Writes all channels of `picked`. Audio thread. */
    virtual void pickInputs (
        const float* const* deviceInputs, int numDeviceInputs, float* const* picked, int numPicked, int numSamples) = 0;
};

} // namespace wrenamp

/** The input picker of the stand-alone program and its menu. Message thread only. */
namespace wrenamp::standaloneInputs
{

/** Creates the input picker for the current StandalonePluginHolder. No-op if it exists or there is no holder. */
void install();

/** Returns the highest input number that the player has picked on a device, or 0. The first input is number 1. */
int highestPickedInput (const juce::String& deviceName);

/** Copies the stored picks of a device whose name has changed. Picks under the new name are kept. */
void copyPicks (const juce::String& oldName, const juce::String& newName);

/** Adds the device's inputs to a menu. Returns false when there are none. */
bool addToMenu (juce::PopupMenu&);

} // namespace wrenamp::standaloneInputs
