#include "standalone/SoundConnection.h"

#include "engine/AmpProcessor.h"
#include "engine/ChainMeters.h"
#include "platform/Platform.h"
#include "standalone/InputPicker.h"

#include <utility>

namespace wrenamp
{
namespace
{

using namespace std::chrono_literals;

constexpr int checkIntervalMs = 1000;
constexpr int searchIntervalMs = 20;
constexpr int checksOfSilentDevice = 6; // long enough for a sound server to start

constexpr auto noAnswer = "The sound server does not answer";

// Attributes in the stored state of JUCE's device manager.
constexpr auto typeKey = "deviceType";
constexpr auto outputKey = "audioOutputDeviceName";
constexpr auto inputKey = "audioInputDeviceName";

juce::String withAdvice (const juce::String& problem)
{
    return problem + ". Choose a device under Options, Audio/MIDI Settings.";
}

/** Returns why the guitar cannot be heard although the device plays, or an empty string. */
juce::String findReasonForSilence (const juce::AudioIODevice& device,
                                   const juce::AudioDeviceManager::AudioDeviceSetup& setup)
{
    const auto* alsaDevice = dynamic_cast<const AlsaDevice*> (&device);
    const auto isOff = [&] (const juce::String& name, const juce::BigInteger& channels)
    { return name.isEmpty() || (alsaDevice != nullptr && channels.isZero()); }; // JACK may be disconnected on purpose
    if (isOff (setup.inputDeviceName, setup.inputChannels))
        return withAdvice ("No input is chosen");
    if (isOff (setup.outputDeviceName, setup.outputChannels))
        return withAdvice ("No output is chosen");
    return alsaDevice == nullptr || alsaDevice->hasGuitar() ? ""
                                                            : "The input is muted until its device is connected again";
}

/** Returns true while a dialog is open. A new search would replace the device lists that the settings dialog uses. */
bool isChoosingDevice()
{
    const auto& desktop = juce::Desktop::getInstance();
    for (int i = 0; i < desktop.getNumComponents(); ++i)
        if (dynamic_cast<juce::DialogWindow*> (desktop.getComponent (i)) != nullptr)
            return true;
    return false;
}

} // namespace

SoundConnection::SoundConnection (juce::StandalonePluginHolder& holderToConnect)
    : holder (holderToConnect), checksUntilReopening (checksOfSilentDevice)
{
    // Without a window, the message thread can wait longer. If the sound server does not answer, the program ends.
    const auto hasWindow = ! juce::Desktop::getInstance().getDisplays().displays.isEmpty();
    auto alsa = std::make_unique<AlsaDevices> (
        server.deviceInfo(), standaloneInputs::highestPickedInput, hasWindow ? 200ms : 5000ms);
    alsaDevices = alsa.get();
    holder.deviceManager.addAudioDeviceType (std::move (alsa));
    auto jack = std::make_unique<JackDevices>();
    jackDevices = jack.get();
    holder.deviceManager.addAudioDeviceType (std::move (jack));
    holder.updateDeviceLists = [this] { return updateDeviceLists(); };

    holder.openSound(); // only reads the choice, because no devices are listed yet
    // Add this callback after the AudioProcessorPlayer: JUCE lets only the first one write directly to the device.
    holder.deviceManager.addAudioCallback (this);
    beginSearch();
    if (! hasWindow)
        connectOnceListed (5000ms);
}

SoundConnection::~SoundConnection()
{
    holder.updateDeviceLists = nullptr;
    holder.deviceManager.removeAudioCallback (this);
}

/** Starts the search for devices. A call to a sound server that hangs never returns. The message thread therefore waits
    only for a moment, and a new call is made only after the previous one has returned. */
void SoundConnection::search()
{
    searchStart = juce::Time::getMillisecondCounter();
    alsaDevices->search();
    jackDevices->search();
}

/** Updates the device lists before the settings dialog opens. Returns false when there is no list yet because a sound
    server does not answer. If the search takes long, the dialog shows the devices of the previous one. */
bool SoundConnection::updateDeviceLists()
{
    server.deviceInfo()->isComplete.signal(); // the first search may still wait for this, if the server hangs
    search();
    const auto isListed = alsaDevices->finishSearch (400ms) || ! alsaDevices->getDeviceNames (false).isEmpty();
    const std::chrono::milliseconds waited (juce::Time::getMillisecondCounter() - searchStart);
    std::ignore = jackDevices->finishSearch (200ms - waited);
    if (! isListed)
        holder.soundProblem = noAnswer;
    return isListed;
}

void SoundConnection::beginSearch()
{
    search();
    isSearching = true;
    startTimer (searchIntervalMs);
}

void SoundConnection::endSearch()
{
    isSearching = false;
    startTimer (checkIntervalMs);
}

void SoundConnection::timerCallback()
{
    if (isSearching && isChoosingDevice())
        endSearch();

    if (isSearching)
        connectOnceListed (0ms);
    else
        checkDevice();
}

void SoundConnection::connectOnceListed (std::chrono::milliseconds timeout)
{
    if (waitForDeviceList (timeout))
    {
        endSearch();
        connect();
    }
    else if (juce::Time::getMillisecondCounter() - searchStart > 500)
        holder.soundProblem = noAnswer;
}

/** Returns the player's stored choice, or else the devices that played last. Returns nothing when there are none. */
std::optional<SoundChoice> SoundConnection::getChoice() const
{
    if (const auto setup = holder.deviceManager.createStateXml())
        return SoundChoice { setup->getStringAttribute (typeKey),
                             setup->getStringAttribute (outputKey),
                             setup->getStringAttribute (inputKey) };
    return lastChoice;
}

/** Returns the device for a player who has never chosen one. JUCE would open the first device that works: without a
    sound server, the computer's own microphone. */
std::optional<SoundChoice> SoundConnection::getDefault() const
{
    if (! alsaDevices->getDeviceNames (false).isEmpty())
        return SoundChoice { alsaDevices->getTypeName(), defaultOutputName, defaultInputName };
    if (const auto outputs = jackDevices->getDeviceNames (false); ! outputs.isEmpty())
        return SoundChoice { jackDevices->getTypeName(), outputs[0], jackDevices->getDeviceNames (true)[0] };
    return std::nullopt;
}

/** Waits for the device list that the player's choice belongs to. Returns false while it is incomplete. */
bool SoundConnection::waitForDeviceList (std::chrono::milliseconds timeout)
{
    const auto chosen = getChoice();
    if (chosen && chosen->type == jackDevices->getTypeName())
        return jackDevices->finishSearch (timeout);
    return alsaDevices->finishSearch (timeout)
           && (chosen || ! alsaDevices->getDeviceNames (false).isEmpty() || jackDevices->finishSearch (timeout));
}

void SoundConnection::connect()
{
    auto& manager = holder.deviceManager;
    manager.closeAudioDevice();
    auto problem = openChosen().upToFirstOccurrenceOf ("\n", false, false).trimCharactersAtEnd (".!");
    auto* device = manager.getCurrentAudioDevice();
    if (problem.isEmpty())
        problem =
            device == nullptr ? "No sound device was found" : describeProblem (device->getName(), "does not play");
    holder.soundProblem = device != nullptr && device->isPlaying() ? juce::String() : withAdvice (problem);
}

juce::String SoundConnection::openChosen()
{
    auto& manager = holder.deviceManager;
    auto chosen = getChoice();
    if (! chosen)
        chosen = getDefault();
    if (! chosen)
        return {};

    const juce::AudioIODeviceType* type = alsaDevices;
    if (chosen->type == jackDevices->getTypeName())
    {
        if (! jackDevices->isRunning())
            return "JACK is not running";
        type = jackDevices;
    }
    const auto [problem, available] = findChoice (*chosen, type->getDeviceNames (false), type->getDeviceNames (true));
    if (problem.isNotEmpty())
        return problem;
    const auto hadChannels =
        ! lastSetup.inputChannels.isZero() || ! lastSetup.outputChannels.isZero(); // without any, JUCE opens no device
    if (hadChannels && available == lastChoice && available.type == manager.getCurrentAudioDeviceType())
        return manager.setAudioDeviceSetup (lastSetup, false); // also restores the connections of a JACK device

    const auto stored = manager.createStateXml();
    auto setup = stored == nullptr ? juce::XmlElement ("DEVICESETUP") : *stored;
    setup.setAttribute (typeKey, available.type);
    setup.setAttribute (outputKey, available.output);
    setup.setAttribute (inputKey, available.input);
    if (available.input == defaultInputName)
        usualInputs.update (server.deviceInfo()->inputs());
    standaloneInputs::copyPicks (chosen->input, available.input);
    return manager.initialise (neededInputs, neededOutputs, &setup, false);
}

/** Called once a second while no search is running. */
void SoundConnection::checkDevice()
{
    const auto state = getDeviceState();
    if (state == DeviceState::Playing)
    {
        storeSettings();
        const auto isChosenByDesktop = lastSetup.inputDeviceName == defaultInputName;
        usualInputs.update (isChosenByDesktop ? server.deviceInfo()->inputs() : InputWatch::Inputs());
        silencesLeft = 8;         // four seconds: enough for all but the longest delay and reverb tails
        checksUntilReopening = 2; // a device that has stopped must be opened again, so do it soon
    }
    else if (silencesLeft > 0)
        playSilence();

    showProblem (state);
    if (mustReopen (state))
        beginSearch();
}

SoundConnection::DeviceState SoundConnection::getDeviceState()
{
    if (hasPlayed.exchange (false, std::memory_order_relaxed))
        return DeviceState::Playing;
    auto* device = holder.deviceManager.getCurrentAudioDevice();
    return device != nullptr && device->isPlaying() ? DeviceState::Silent : DeviceState::Stopped;
}

/** Stores the settings for the next start of the device or the program. */
void SoundConnection::storeSettings()
{
    const auto& manager = holder.deviceManager;
    lastSetup = manager.getAudioDeviceSetup();
    lastChoice =
        SoundChoice { manager.getCurrentAudioDeviceType(), lastSetup.outputDeviceName, lastSetup.inputDeviceName };
    holder.saveAudioDeviceState(); // now, because a crash or the loss of the display leaves no time for it
}

/** Plays half a second of silence into the amplifier, so that the level meters and the tuner do not freeze. */
void SoundConnection::playSilence()
{
    --silencesLeft;
    const juce::ScopedLock lock (holder.deviceManager.getAudioCallbackLock());
    auto& amp = dynamic_cast<AmpProcessor&> (*holder.processor);
    juce::AudioBuffer<float> block (std::max (amp.getTotalNumInputChannels(), amp.getTotalNumOutputChannels()),
                                    amp.getBlockSize());
    juce::MidiBuffer noNotes;
    for (auto left = amp.getSampleRate() / 2.0; left > 0.0; left -= amp.getBlockSize())
    {
        block.clear();
        amp.processBlock (block, noNotes);
    }
    amp.meters.outputPeak.store (0.0f, std::memory_order_relaxed); // the device has not played this tail
}

/** Shows in the window why nothing can be heard. */
void SoundConnection::showProblem (DeviceState state)
{
    const auto* device = holder.deviceManager.getCurrentAudioDevice();
    const auto* jackDevice = dynamic_cast<const JackDevice*> (device);
    switch (state)
    {
    case DeviceState::Playing:
        holder.soundProblem = device == nullptr ? juce::String() : findReasonForSilence (*device, lastSetup);
        break;
    case DeviceState::Silent:
        if (jackDevice == nullptr)
            holder.soundProblem = "The sound server is not playing";
        else // the player may have disconnected it on purpose
            holder.soundProblem = jackDevice->isConnected() ? noAnswer : "";
        break;
    case DeviceState::Stopped:
        if (device != nullptr && isChoosingDevice()) // without a dialog, connect() shows the problem
            holder.soundProblem = "The sound device has stopped. Close the settings when it is available again.";
        break;
    }
}

/** Call once for each check, because a silent device is only opened again after several checks. */
bool SoundConnection::mustReopen (DeviceState state)
{
    if (state == DeviceState::Stopped)
        return ! isChoosingDevice();
    if (auto* jackDevice = dynamic_cast<JackDevice*> (holder.deviceManager.getCurrentAudioDevice()))
    {
        if (const auto missing = jackDevice->restoreConnections(); missing.isNotEmpty())
            holder.soundProblem = withAdvice (describeProblem (missing, "is not available"));
        return jackDevice->isOutdated() && ! isChoosingDevice();
    }
    if (state == DeviceState::Playing || isChoosingDevice() || --checksUntilReopening > 0)
        return false;
    checksUntilReopening = checksOfSilentDevice;
    return true;
}

void SoundConnection::audioDeviceAboutToStart (juce::AudioIODevice*)
{
    isThreadNew = true;
    if (isChoosingDevice())
    {
        server.acceptInput();
        usualInputs.accept();
    }
}

void SoundConnection::audioDeviceIOCallbackWithContext (const float* const*,
                                                        int,
                                                        float* const* outputs,
                                                        int numOutputs,
                                                        int numSamples,
                                                        const juce::AudioIODeviceCallbackContext&)
{
    // JUCE mixes the output of all callbacks.
    for (int output = 0; output < numOutputs; ++output)
        if (outputs[output] != nullptr)
            juce::FloatVectorOperations::clear (outputs[output], numSamples);

    hasPlayed.store (true, std::memory_order_relaxed);
    if (isThreadNew.exchange (false, std::memory_order_relaxed))
        platform::requestRealTimePriority();
}

} // namespace wrenamp
