#pragma once

#include "standalone/AlsaDevices.h"
#include "standalone/JackDevices.h"
#include "standalone/SoundChoice.h"
#include "standalone/SoundServer.h"
#include "standalone/StandaloneHolder.h"
#include "standalone/UsualInputs.h"

#include <atomic>
#include <optional>

namespace wrenamp
{

/** Opens the sound device that the player chose, and no other, and stays with it: a server that was restarted or an
    interface that was plugged in again plays on with the settings that it had. What is wrong meanwhile stands in the
    holder's soundProblem. */
class SoundConnection final : private juce::AudioIODeviceCallback, private juce::Timer
{
public:
    explicit SoundConnection (juce::StandalonePluginHolder&);
    ~SoundConnection() override;

private:
    void timerCallback() override;
    void search();
    bool listDevices();
    void beginSearch();
    void endSearch();
    void connectOnceFound (std::chrono::milliseconds patience);
    std::optional<SoundChoice> getChoice() const;
    std::optional<SoundChoice> getDefault() const;
    bool findChosen (std::chrono::milliseconds patience);
    void keepSettings();
    bool lookAfterDevice();
    void lookAfterCables (JackDevice&);
    void playSilence();
    void connect();
    juce::String openChosen(); // what is wrong, or nothing

    void audioDeviceAboutToStart (juce::AudioIODevice*) override;
    void audioDeviceStopped() override {}
    void audioDeviceIOCallbackWithContext (
        const float* const*, int, float* const*, int, int, const juce::AudioIODeviceCallbackContext&) override;

    juce::StandalonePluginHolder& holder;
    // As the amplifier wants them before a device with fewer makes it mono.
    const int neededInputs = holder.getNumInputChannels();
    const int neededOutputs = holder.getNumOutputChannels();
    SoundServer server;
    UsualInputs usualInputs { *holder.settings, holder.getMuteInputValue() };
    AlsaDevices* alsaDevices = nullptr; // the device manager owns them
    JackDevices* jackDevices = nullptr;
    bool isSearching = false;
    juce::uint32 searchBegan = 0;
    int looksUntilOpenedAnew; // at a device that stays silent
    int silencesLeft = 0;

    // Of the device when it was last heard.
    std::optional<SoundChoice> lastChoice;
    juce::AudioDeviceManager::AudioDeviceSetup lastSetup;

    std::atomic<bool> threadIsNew { false };
    std::atomic<bool> heard { false };
};

} // namespace wrenamp
