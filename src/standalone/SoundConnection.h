#pragma once

#include "standalone/StandaloneHolder.h"

#include <atomic>
#include <memory>

namespace wrenamp
{

/** Opens the holder's sound device and stays with it: a server that was restarted or an interface that was plugged in
    again plays on with the settings that it had. What is wrong meanwhile stands in the holder's soundProblem. */
class SoundConnection final : private juce::AudioIODeviceCallback, private juce::Timer
{
public:
    explicit SoundConnection (juce::StandalonePluginHolder&);
    ~SoundConnection() override;

private:
    void timerCallback() override;
    void open();
    bool serverAnswers();
    void reconnect();
    void findDevicesAgain();
    void addDeviceTypes();
    void report (const juce::String& error); // after an attempt to open a device

    void audioDeviceAboutToStart (juce::AudioIODevice*) override { threadIsNew = true; }
    void audioDeviceStopped() override {}
    void audioDeviceIOCallbackWithContext (
        const float* const*, int, float* const*, int, int, const juce::AudioIODeviceCallbackContext&) override;

    juce::StandalonePluginHolder& holder;
    bool isOpen = false;
    std::shared_ptr<juce::WaitableEvent> asked; // until the server answers
    juce::AudioDeviceManager::AudioDeviceSetup playing; // as it was when it was last heard

    std::atomic<bool> threadIsNew { false };
    std::atomic<bool> heard { false };
};

} // namespace wrenamp
