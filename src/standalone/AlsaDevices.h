#pragma once

#include "standalone/AlsaDevice.h"
#include "standalone/AsyncCall.h"
#include "standalone/SoundServer.h"

#include <functional>

namespace wrenamp
{

/** Lists and creates ALSA devices: the sound cards, and the desktop's sound server as the default device. */
class AlsaDevices final : public juce::AudioIODeviceType
{
public:
    struct DeviceNames
    {
        juce::StringArray displayed; // to the player
        juce::StringArray alsa;      // ALSA's names for the same devices
    };

    struct List
    {
        DeviceNames inputs, outputs;
    };

    /** `highestPickedInput` returns the highest input number that the player has picked on a device, or 0. `timeout` is
        how long createDevice() waits for a sound server. */
    AlsaDevices (std::shared_ptr<const SoundServer::DeviceInfo> server,
                 std::function<int (const juce::String&)> highestPickedInput,
                 std::chrono::milliseconds timeout);

    /** Starts a search in the background, unless one is running. It never ends if a sound server hangs. */
    void search();

    /** Waits for the search and updates the list of devices. Returns false if the search is still running. */
    bool finishSearch (std::chrono::milliseconds timeout) { return searching.update (list, timeout); }

    void scanForDevices() override {} // see search()
    juce::StringArray getDeviceNames (bool wantInputNames) const override;
    int getDefaultDeviceIndex (bool) const override { return 0; }
    int getIndexOfDevice (juce::AudioIODevice*, bool asInput) const override;
    bool hasSeparateInputsAndOutputs() const override { return true; }
    juce::AudioIODevice* createDevice (const juce::String& outputName, const juce::String& inputName) override;

private:
    struct Capabilities
    {
        AlsaStream::Capabilities input, output;
    };

    static List findDevices();
    const DeviceNames& namesFor (bool asInput) const { return asInput ? list.inputs : list.outputs; }
    juce::String deviceNamed (const juce::String& name, bool asInput) const;

    const std::shared_ptr<const SoundServer::DeviceInfo> server;
    const std::function<int (const juce::String&)> highestPickedInput;
    const std::chrono::milliseconds answerTimeout;
    List list;
    AsyncCall<List> searching;
    AsyncCall<Capabilities> capabilitiesCall;
    std::pair<juce::String, juce::String> calledDevices; // the input and output device of `capabilitiesCall`
};

} // namespace wrenamp
