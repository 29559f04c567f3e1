#include "standalone/AlsaDevices.h"

#include "standalone/SoundChoice.h"

#include <algorithm>

namespace wrenamp
{
namespace
{

constexpr int numGuessedChannels = 8;

juce::String hint (const void* device, const char* key)
{
    const std::unique_ptr<char, decltype (&std::free)> text (snd_device_name_get_hint (device, key), &std::free);
    return juce::String::fromUTF8 (text.get());
}

void ignoreError (const char*, int, const char*, int, const char*, ...) {}

/** Returns true for devices that play nothing, and for those that only repeat others in the list. */
bool isSuperfluous (const juce::String& device)
{
    return device.isEmpty() || device == "null" || device.startsWith ("default:") || device.startsWith ("sysdefault:")
           || device.startsWith ("plughw:");
}

/** Moves the default device to the top and gives it a fixed name. ALSA's name for it depends on the sound server, and
    the player's choice is stored by name. */
void putDefaultFirst (AlsaDevices::Found& found, AlsaStream::Direction direction, const char* name)
{
    const auto index = found.devices.indexOf ("default");
    if (index >= 0 || AlsaStream::abilitiesOf ("default", direction).maxChannels > 0)
    {
        found.devices.remove (index);
        found.names.remove (index);
        found.devices.insert (0, "default");
        found.names.insert (0, name);
    }
}

juce::StringArray channelNames (const AlsaStream::Abilities& abilities, int known, int atLeast)
{
    const auto existing = abilities.isCard ? abilities.maxChannels
                          : known > 0      ? known
                                           : std::max (numGuessedChannels, atLeast);
    juce::StringArray names;
    for (int channel = 1; channel <= juce::jlimit (abilities.minChannels, abilities.maxChannels, existing); ++channel)
        names.add ("channel " + juce::String (channel));
    return names;
}

juce::Array<double> commonRates (const AlsaStream::Abilities& input, const AlsaStream::Abilities& output)
{
    if (input.maxChannels == 0 || output.maxChannels == 0)
        return input.maxChannels == 0 ? output.rates : input.rates;
    auto rates = input.rates;
    rates.removeIf ([&] (double rate) { return ! output.rates.contains (rate); });
    return rates;
}

} // namespace

AlsaDevices::AlsaDevices (std::shared_ptr<const SoundServer::Facts> facts,
                          std::function<int (const juce::String&)> usedInputs,
                          std::chrono::milliseconds serverTimeout)
    : AudioIODeviceType ("ALSA"),
      server (std::move (facts)),
      countUsedInputs (std::move (usedInputs)),
      answerTimeout (serverTimeout)
{
    snd_lib_error_set_handler (ignoreError);
}

void AlsaDevices::search()
{
    if (finishSearch ({}))
        searching.start (
            [server = server]
            {
                if (! server->areComplete.wait (1000))
                    server->areComplete.signal(); // so that later searches do not wait for a server that hangs
                return findDevices();
            });
}

AlsaDevices::List AlsaDevices::findDevices()
{
    snd_config_update_free_global(); // otherwise ALSA reads its configuration again only if a file has changed

    List list;
    void** devices = nullptr;
    if (snd_device_name_hint (-1, "pcm", &devices) == 0)
    {
        for (auto** device = devices; *device != nullptr; ++device)
        {
            const auto id = hint (*device, "NAME");
            if (isSuperfluous (id))
                continue;

            const auto description = hint (*device, "DESC").replace ("\n", "; ");
            const auto direction = hint (*device, "IOID"); // empty for both
            for (auto [found, others, oneWay] :
                 { std::tuple { &list.inputs, "Output", "dmix" }, std::tuple { &list.outputs, "Input", "dsnoop" } })
                if (direction != others && ! id.startsWith (oneWay))
                {
                    found->devices.add (id);
                    found->names.add (description.isEmpty() ? id : description);
                }
        }
        snd_device_name_free_hint (devices);
    }

    putDefaultFirst (list.inputs, AlsaStream::Direction::Input, defaultInputName);
    putDefaultFirst (list.outputs, AlsaStream::Direction::Output, defaultOutputName);
    for (auto* found : { &list.inputs, &list.outputs })
        found->names.appendNumbersToDuplicates (false, true);
    return list;
}

juce::StringArray AlsaDevices::getDeviceNames (bool wantInputNames) const
{
    return found (wantInputNames).names;
}

int AlsaDevices::getIndexOfDevice (juce::AudioIODevice* device, bool asInput) const
{
    const auto* known = dynamic_cast<AlsaDevice*> (device);
    if (known == nullptr)
        return -1;
    return found (asInput).devices.indexOf (asInput ? known->description.input.id : known->description.output.id);
}

juce::String AlsaDevices::deviceNamed (const juce::String& name, bool asInput) const
{
    return found (asInput).devices[found (asInput).names.indexOf (name)];
}

juce::AudioIODevice* AlsaDevices::createDevice (const juce::String& outputName, const juce::String& inputName)
{
    AlsaDevice::Description device;
    device.input.name = inputName;
    device.input.id = deviceNamed (inputName, true);
    device.output.name = outputName;
    device.output.id = deviceNamed (outputName, false);

    // Abandon a call for other devices. If they hang, it never ends.
    if (std::pair now { device.input.id, device.output.id }; calledDevices != now)
    {
        calledDevices = std::move (now);
        abilitiesCall = {};
    }
    std::optional<Abilities> abilities;
    if (! abilitiesCall.isPending() || abilitiesCall.take ({})) // a late result may be out of date: call again
    {
        abilitiesCall.start (
            [input = device.input.id, output = device.output.id]
            {
                return Abilities { AlsaStream::abilitiesOf (input, AlsaStream::Direction::Input),
                                   AlsaStream::abilitiesOf (output, AlsaStream::Direction::Output) };
            });
        abilities = abilitiesCall.take (answerTimeout);
    }
    if (! abilities)
    {
        device.problem = "The sound server does not answer";
        return new AlsaDevice (std::move (device));
    }

    const auto& [input, output] = *abilities;
    device.input.channels = channelNames (input, server->numInputs, countUsedInputs (inputName));
    device.output.channels = channelNames (output, server->numOutputs, 0);
    device.input.minChannels = input.minChannels;
    device.output.minChannels = output.minChannels;
    device.minBlockSize = std::max (input.minBlockSize, output.minBlockSize);
    device.blocksAhead = output.isCard ? 2 : 1; // a sound server takes a whole block at a time, so one is enough
    device.rates = commonRates (input, output);
    device.defaultRate = ! output.isCard && server->rate > 0 ? server->rate.load() : 48000.0;
    if (! input.isCard)
        device.hasGuitar = { server, &server->givesGuitar };
    for (const auto* side : { &device.input, &device.output })
        if (side->id.isNotEmpty() && side->channels.isEmpty())
            device.problem = describeProblem (side->name, AlsaStream::unavailable);
    return new AlsaDevice (std::move (device));
}

} // namespace wrenamp
