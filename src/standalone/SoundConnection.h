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

/** Opens the sound device that the player has chosen, and never another one. When the sound server was restarted or the
    interface was plugged in again, reopens the device with the same settings. Describes errors in the holder's
    `soundProblem`, which the window shows. */
class SoundConnection final : private juce::AudioIODeviceCallback, private juce::Timer
{
public:
    explicit SoundConnection (juce::StandalonePluginHolder&);
    ~SoundConnection() override;

private:
    /** What the device has done since the last check. */
    enum class DeviceState
    {
        Playing,
        Silent, // it is open, but its callback was not called
        Stopped // there may also be no device
    };

    void timerCallback() override;

    // First: search for the chosen device and open it.
    void search();
    bool updateDeviceLists();
    void beginSearch();
    void endSearch();
    void connectOnceListed (std::chrono::milliseconds timeout);
    std::optional<SoundChoice> getChoice() const;
    std::optional<SoundChoice> getDefault() const;
    bool waitForDeviceList (std::chrono::milliseconds timeout);
    void connect();
    juce::String openChosen(); // returns an error message, or an empty string

    // Then: check the device once a second. Search again when it must be opened again.
    void checkDevice();
    DeviceState getDeviceState();
    void storeSettings();
    void playSilence();
    void showProblem (DeviceState);
    bool mustReopen (DeviceState);

    void audioDeviceAboutToStart (juce::AudioIODevice*) override;
    void audioDeviceStopped() override {}
    void audioDeviceIOCallbackWithContext (
        const float* const*, int, float* const*, int, int, const juce::AudioIODeviceCallbackContext&) override;

    juce::StandalonePluginHolder& holder;
    // The amplifier's own number of channels, read before a device with fewer channels makes it mono.
    const int neededInputs = holder.getNumInputChannels();
    const int neededOutputs = holder.getNumOutputChannels();
    SoundServer server;
    UsualInputs usualInputs { *holder.settings, holder.getMuteInputValue() };
    AlsaDevices* alsaDevices = nullptr; // the device manager owns both
    JackDevices* jackDevices = nullptr;
    bool isSearching = false;
    juce::uint32 searchStart = 0;
    int checksUntilReopening; // checks left until a device that stays silent is opened again
    int silencesLeft = 0;     // remaining calls of playSilence()

    // From the last time that the device played.
    std::optional<SoundChoice> lastChoice;
    juce::AudioDeviceManager::AudioDeviceSetup lastSetup;

    std::atomic<bool> isThreadNew { false };
    std::atomic<bool> hasPlayed { false }; // since the last check
};

} // namespace wrenamp
