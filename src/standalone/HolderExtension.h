#pragma once

#include "standalone/InputPicker.h"
#include "standalone/PickedInputsDevice.h"

#include <juce_audio_utils/juce_audio_utils.h>

#include <functional>
#include <optional>

namespace wrenamp
{

/** What this program adds to JUCE's StandalonePluginHolder. cmake/DeriveHolder.cmake makes this class a base of the
    holder, and inserts calls to the protected functions into the holder. */
class HolderExtension
{
public:
    using InputPicker = wrenamp::InputPicker;
    InputPicker* inputPicker = nullptr; // change it only under the device manager's callback lock
    juce::AudioBuffer<float> pickedInputBuffer;

    juce::Value soundProblem;                // error message for the window's notification bar, or empty
    std::function<bool()> updateDeviceLists; // if it returns false, the settings dialog does not open

protected:
    inline static HolderExtension* current = nullptr; // the program has only one holder

    /** Tells the input picker which device is starting. Returns the device for the AudioProcessorPlayer. */
    juce::AudioIODevice* startPicker (juce::AudioIODevice*);

    /** Call after the AudioProcessorPlayer has got the device, which may make the processor mono or stereo. */
    void preparePickedInputs (int numProcessorInputs, int blockSize);

    /** Replaces the inputs of the device with the picked ones. Audio thread. */
    void pickInputs (const float* const*& inputs, int& numInputs, int numSamples);

    /** Returns the folder in which the file dialog opens the first time: the user's documents, or the home folder if
        there is no such folder. */
    static juce::File folderForStates();

    /** Returns true if the content of a file is a state that the amplifier can load. */
    static bool isLoadableState (const juce::MemoryBlock& content, const juce::AudioProcessor&);

    /** Shows a message that the file does not contain a state. */
    static void reportInvalidState (const juce::File&);

    /** Returns the same text as MemoryBlock::toBase64Encoding() in a tenth of the time. The state is stored while the
        player turns a knob. */
    static juce::String stateToText (const juce::MemoryBlock&);

    /** Keeps the position of the audio settings dialog, and gives the keyboard focus to its first control. */
    static void setUpSettingsDialog (juce::DialogWindow&);

private:
    const juce::ScopedValueSetter<HolderExtension*> isCurrent { current, this, nullptr };
    std::optional<PickedInputsDevice> pickedInputsDevice; // used by the AudioProcessorPlayer while the device plays
};

} // namespace wrenamp
