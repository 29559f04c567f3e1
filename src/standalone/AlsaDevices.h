#pragma once

#include "standalone/AlsaDevice.h"
#include "standalone/Inquiry.h"
#include "standalone/SoundServer.h"

#include <functional>

namespace wrenamp
{

/** The sound devices that the ALSA library knows: the cards, and the desktop's sound server as its default device. */
class AlsaDevices final : public juce::AudioIODeviceType
{
public:
    struct Found
    {
        juce::StringArray names;   // for the player
        juce::StringArray devices; // for the library
    };

    struct List
    {
        Found inputs, outputs;
    };

    /** The function says how many inputs of a device the player has used. */
    AlsaDevices (std::shared_ptr<const SoundServer::Facts> server,
                 std::function<int (const juce::String&)> countUsedInputs,
                 std::chrono::milliseconds patience);

    /** Looks for devices anew, once the last search is over. Sound servers have a say in it, so it may never end. */
    void search();

    /** Lists what was found. False while the search goes on. */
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
    const std::chrono::milliseconds patience; // with a server that is asked for a device's abilities
    List list;
    Inquiry<List> searching;
    Inquiry<Abilities> inquiry;
    std::pair<juce::String, juce::String> asked; // the devices that it is about
};

} // namespace wrenamp
