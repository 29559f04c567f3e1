#include "standalone/SoundConnection.h"

#include "platform/Platform.h"
#include "standalone/InputPicker.h"

namespace wrenamp
{
namespace
{

using namespace std::chrono_literals;

constexpr int msBetweenLooks = 1000;
constexpr int msBetweenQuestions = 20;
constexpr int looksBeforeOpeningAnew = 6;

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
    // Without a window nobody is kept waiting, and the program ends when there is no answer.
    const auto hasWindow = ! juce::Desktop::getInstance().getDisplays().displays.isEmpty();
    auto alsa =
        std::make_unique<AlsaDevices> (server.facts(), standaloneInputs::numPickedInputs, hasWindow ? 200ms : 5000ms);
    alsaDevices = alsa.get();
    holder.deviceManager.addAudioDeviceType (std::move (alsa));
    auto jack = std::make_unique<JackDevices>();
    jackDevices = jack.get();
    holder.deviceManager.addAudioDeviceType (std::move (jack));
    holder.canListDevices = [this] { return findDevices (400ms); };

    beginSearch();
    if (! hasWindow)
        useDevices (findDevices (5000ms));
}

SoundConnection::~SoundConnection()
{
    holder.canListDevices = nullptr;
    holder.deviceManager.removeAudioCallback (this);
}

/** A server that hangs holds everybody who asks it for ever. So nobody of ours waits for more than a moment. */
bool SoundConnection::findDevices (std::chrono::milliseconds patience)
{
    if (! search.isOpen())
        search.ask (
            [facts = server.facts(), neighbours = jackDevices->search()]() mutable
            {
                facts->areComplete.wait (1000);
                auto ofDesktop = AlsaDevices::search();
                return Found { std::move (ofDesktop), neighbours.get() };
            });

    auto found = search.take (patience);
    if (found)
    {
        alsaDevices->show (std::move (found->ofDesktop));
        jackDevices->show (std::move (found->ofJack));
    }
    else if (juce::Time::getMillisecondCounter() - searchBegan > 500 || patience > 0ms)
        holder.soundProblem = "The sound server does not answer";
    return found.has_value();
}

void SoundConnection::beginSearch()
{
    isSearching = true;
    searchBegan = juce::Time::getMillisecondCounter();
    std::ignore = findDevices (0ms);
    startTimer (msBetweenQuestions);
}

void SoundConnection::timerCallback()
{
    if (isSearching)
        useDevices (findDevices (0ms));
    else if (needsDevice())
        beginSearch();
}

void SoundConnection::useDevices (bool areFound)
{
    if (! areFound)
        return;
    isSearching = false;
    if (isOpen)
        reconnect();
    else
        open();
    startTimer (msBetweenLooks);
}

void SoundConnection::open()
{
    isOpen = true;
    holder.openSound();
    holder.deviceManager.addAudioCallback (this); // behind the player, who then plays straight into the device
    report ({});
}

bool SoundConnection::needsDevice()
{
    auto& manager = holder.deviceManager;
    auto* device = manager.getCurrentAudioDevice();
    if (heard.exchange (false, std::memory_order_relaxed))
    {
        playing = manager.getAudioDeviceSetup();
        holder.saveAudioDeviceState(); // a display that ends, or a crash, leaves no time for it
        silencesLeft = 8;              // until the longest tail has died away
        silentLooks = looksBeforeOpeningAnew - 2;
        const auto* ofDesktop = dynamic_cast<AlsaDevice*> (device);
        holder.soundProblem = ofDesktop == nullptr || ofDesktop->hasGuitar()
                                  ? juce::String()
                                  : juce::String ("The input is silent until its device is back");
        return false;
    }
    if (silencesLeft > 0)
        playSilence();
    if (isChoosingDevice())
        return false;
    if (device == nullptr || ! device->isPlaying())
        return true;

    // This one may rest although nothing is wrong, as when the player has pulled its cables on the server.
    if (const auto* ofJack = dynamic_cast<JackDevice*> (device))
    {
        holder.soundProblem = ofJack->isOpening() ? "The sound server is not playing" : "";
        return false;
    }

    // One that has played does so again only when it is opened anew. Any other waits for the server to get ready.
    holder.soundProblem = "The sound server is not playing";
    silentLooks = (silentLooks + 1) % looksBeforeOpeningAnew;
    return silentLooks == 0;
}

/** Levels and tuner would stand still at the last sound. */
void SoundConnection::playSilence()
{
    --silencesLeft;
    const juce::ScopedLock deviceRests (holder.deviceManager.getAudioCallbackLock());
    auto& amp = *holder.processor;
    juce::AudioBuffer<float> block (std::max (amp.getTotalNumInputChannels(), amp.getTotalNumOutputChannels()),
                                    amp.getBlockSize());
    juce::MidiBuffer noNotes;
    for (auto left = amp.getSampleRate() / 2.0; left > 0.0; left -= amp.getBlockSize())
    {
        block.clear();
        amp.processBlock (block, noNotes);
    }
}

void SoundConnection::reconnect()
{
    auto& manager = holder.deviceManager;
    const auto chosen = manager.createStateXml();
    if (chosen != nullptr && chosen->getStringAttribute ("audioOutputDeviceName").isEmpty()
        && chosen->getStringAttribute ("audioInputDeviceName").isEmpty())
        return report ("No sound device is chosen");

    manager.closeAudioDevice();
    for (auto* type : manager.getAvailableDeviceTypes())
        type->scanForDevices();

    // Never another device than the one that played: its microphone might stand in front of its loudspeakers.
    if (playing.outputDeviceName.isNotEmpty() || playing.inputDeviceName.isNotEmpty())
        report (manager.setAudioDeviceSetup (playing, false));
    else
        report (manager.initialise (holder.getNumInputChannels(), holder.getNumOutputChannels(), chosen.get(), true));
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

void SoundConnection::audioDeviceAboutToStart (juce::AudioIODevice*)
{
    threadIsNew = true;
    if (isChoosingDevice())
        server.acceptInput();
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
