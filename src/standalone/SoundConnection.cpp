#include "standalone/SoundConnection.h"

#include "platform/Platform.h"

#include <thread>

namespace wrenamp
{
namespace
{

/** The settings dialog works with the device lists that a new search would throw away. */
bool isChoosingDevice()
{
    const auto& desktop = juce::Desktop::getInstance();
    for (int i = 0; i < desktop.getNumComponents(); ++i)
        if (dynamic_cast<juce::DialogWindow*> (desktop.getComponent (i)) != nullptr)
            return true;
    return false;
}

} // namespace

SoundConnection::SoundConnection (juce::StandalonePluginHolder& holderToConnect) : holder (holderToConnect)
{
    platform::quietenSoundServer();
    holder.canListDevices = [this] { return serverAnswers(); };
    open();
    startTimer (2000);
}

SoundConnection::~SoundConnection()
{
    holder.canListDevices = nullptr;
    holder.deviceManager.removeAudioCallback (this);
}

void SoundConnection::open()
{
    if (! serverAnswers())
        return;

    isOpen = true;
    addDeviceTypes(); // the framework would search all its own twice
    holder.openSound();
    holder.deviceManager.addAudioCallback (this); // behind the player, who then plays straight into the device
    report ({});
}

/** A server that hangs holds everybody who opens it for ever. So a thread goes first, which need not come back. */
bool SoundConnection::serverAnswers()
{
    // Without a window nobody is kept waiting, and the program ends when there is no answer.
    const auto patienceMs = juce::Desktop::getInstance().getDisplays().displays.isEmpty() ? 5000.0 : 500.0;
    const auto isNew = asked == nullptr;
    if (isNew)
    {
        asked = std::make_shared<juce::WaitableEvent> (true);
        const auto ask = [answer = asked]
        {
            if (const std::unique_ptr<juce::AudioIODeviceType> server (
                    juce::AudioIODeviceType::createAudioIODeviceType_JACK());
                server != nullptr)
                server->scanForDevices();
            answer->signal();
        };
        std::thread (ask).detach();
    }

    if (! asked->wait (isNew ? patienceMs : 0.0))
    {
        holder.soundProblem = "The sound server does not answer";
        return false;
    }
    asked = nullptr;
    return true;
}

void SoundConnection::timerCallback()
{
    if (! isOpen)
        return open();

    auto& manager = holder.deviceManager;
    auto* device = manager.getCurrentAudioDevice();
    if (heard.exchange (false, std::memory_order_relaxed))
    {
        playing = manager.getAudioDeviceSetup();
        holder.soundProblem = juce::String();
    }
    // A device may rest although nothing is wrong, as when the player has pulled its cables on the sound server.
    else if ((device == nullptr || ! device->isPlaying()) && ! isChoosingDevice())
    {
        reconnect();
    }
}

void SoundConnection::reconnect()
{
    auto& manager = holder.deviceManager;
    const auto chosen = manager.createStateXml();
    if (chosen != nullptr && chosen->getStringAttribute ("audioOutputDeviceName").isEmpty()
        && chosen->getStringAttribute ("audioInputDeviceName").isEmpty())
        return report ("No sound device is chosen");
    if (! serverAnswers())
        return;

    manager.closeAudioDevice();
    findDevicesAgain();

    // Never another device than the one that played: its microphone might stand in front of its loudspeakers.
    if (playing.outputDeviceName.isNotEmpty() || playing.inputDeviceName.isNotEmpty())
        report (manager.setAudioDeviceSetup (playing, false));
    else
        report (manager.initialise (holder.getNumInputChannels(), holder.getNumOutputChannels(), chosen.get(), true));
}

/** The framework lists the sound cards only once for each of its device types. */
void SoundConnection::findDevicesAgain()
{
    auto& manager = holder.deviceManager;
    while (auto* known = manager.getAvailableDeviceTypes().getFirst())
        manager.removeAudioDeviceType (known);

    addDeviceTypes();
    for (auto* type : manager.getAvailableDeviceTypes())
        type->scanForDevices();
}

void SoundConnection::addDeviceTypes()
{
    juce::OwnedArray<juce::AudioIODeviceType> types;
    holder.deviceManager.createAudioDeviceTypes (types);
    while (! types.isEmpty())
        holder.deviceManager.addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (types.removeAndReturn (0)));
}

void SoundConnection::report (const juce::String& error)
{
    auto* device = holder.deviceManager.getCurrentAudioDevice();
    const auto reason = error.isEmpty() ? juce::String ("There is no sound device")
                                        : error.upToFirstOccurrenceOf ("\n", false, false).trimCharactersAtEnd (".!");
    holder.soundProblem = device != nullptr && device->isPlaying()
                              ? juce::String()
                              : reason + ". Choose one under Options, Audio/MIDI Settings.";
}

void SoundConnection::audioDeviceIOCallbackWithContext (const float* const*,
                                                        int,
                                                        float* const* outputs,
                                                        int numOutputs,
                                                        int numSamples,
                                                        const juce::AudioIODeviceCallbackContext&)
{
    // The manager adds up what its callbacks play.
    for (int output = 0; output < numOutputs; ++output)
        if (outputs[output] != nullptr)
            juce::FloatVectorOperations::clear (outputs[output], numSamples);

    heard.store (true, std::memory_order_relaxed);
    if (threadIsNew.exchange (false, std::memory_order_relaxed))
        platform::playInRealTime();
}

} // namespace wrenamp
