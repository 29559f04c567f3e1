#pragma once

#include "standalone/AlsaDevice.h"
#include "standalone/Inquiry.h"
#include "standalone/SoundServer.h"

#include <functional>

namespace wrenamp
{

/** Lists and creates ALSA devices: the sound cards, and the desktop's sound server as the default device. */
class AlsaDevices final : public juce::AudioIODeviceType
{
public:
    struct Found
    {
        juce::StringArray names;   // shown to the player
        juce::StringArray devices; // ALSA's names for the same devices
    };

    struct List
    {
        Found inputs, outputs;
    };

    /** `countUsedInputs` returns how many inputs of a device the player has used. `patience` is how long createDevice()
        waits for a sound server. */
    AlsaDevices (std::shared_ptr<const SoundServer::Facts> server,
                 std::function<int (const juce::String&)> countUsedInputs,
                 std::chrono::milliseconds patience);

    /** Starts a search for devices in the background, unless one is running. If a sound server hangs, the search never
        ends. */
    void search();

    /** Updates the list of devices when the search has ended. Returns false if it is still running after the waiting
        time. */
    bool finishSearch (std::chrono::milliseconds waitingTime) { return searching.update (list, waitingTime); }

    void scanForDevices() override {} // see search()
    juce::StringArray getDeviceNames (bool wantInputNames) const override;
    int getDefaultDeviceIndex (bool) const override { return 0; }
    int getIndexOfDevice (juce::AudioIODevice*, bool asInput) const override;
    bool hasSeparateInputsAndOutputs() const override { return true; }
    juce::AudioIODevice* createDevice (const juce::String& outputName, const juce::String& inputName) override;

private:
    struct Abilities
    {
        AlsaStream::Abilities input, output;
    };

    static List findDevices();
    const Found& found (bool asInput) const { return asInput ? list.inputs : list.outputs; }
    juce::String deviceCalled (const juce::String& name, bool asInput) const;

    const std::shared_ptr<const SoundServer::Facts> server;
    const std::function<int (const juce::String&)> countUsedInputs;
    const std::chrono::milliseconds patience; // how long createDevice() waits for a sound server
    List list;
    Inquiry<List> searching;
    Inquiry<Abilities> inquiry;
    std::pair<juce::String, juce::String> asked; // the output and input device that `inquiry` is about
};

} // namespace wrenamp
