#include "standalone/JackDevice.h"

#include <algorithm>
#include <utility>

namespace wrenamp
{
namespace
{

using namespace std::chrono_literals;

// The message thread waits this long. Calls that take longer end in the background.
constexpr auto jackTimeout = 150ms;

juce::StringArray channelNamesOf (const JackServer::Client& otherClient)
{
    juce::StringArray names;
    for (const auto& port : otherClient.ports)
        names.add (port.fromFirstOccurrenceOf (":", false, false));
    return names;
}

/** Connects each channel to one port, except for channels that are switched off. */
std::vector<juce::StringArray> connectionsTo (const JackServer::Client& otherClient, const juce::BigInteger& channels)
{
    std::vector<juce::StringArray> connections;
    for (int channel = 0; channel < otherClient.ports.size(); ++channel)
        connections.push_back (channels[channel] ? otherClient.ports[channel] : juce::StringArray());
    return connections;
}

juce::BigInteger channelsOf (const std::vector<juce::StringArray>& connections)
{
    juce::BigInteger channels;
    for (std::size_t i = 0; i < connections.size(); ++i)
        channels.setBit (static_cast<int> (i), ! connections[i].isEmpty());
    return channels;
}

/** Returns the connections that only the first lists contain. */
std::vector<juce::StringArray> subtract (std::vector<juce::StringArray> connections,
                                         const std::vector<juce::StringArray>& others)
{
    for (std::size_t i = 0; i < std::min (connections.size(), others.size()); ++i)
        for (const auto& port : others[i])
            connections[i].removeString (port);
    return connections;
}

bool isEmpty (const JackServer::Connections& connections)
{
    return channelsOf (connections.inputs).isZero() && channelsOf (connections.outputs).isZero();
}

} // namespace

JackDevice::JackDevice (std::shared_ptr<JackServer> serverToUse, Description deviceDescription)
    : AudioIODevice (
        deviceDescription.output.name.isEmpty() ? deviceDescription.input.name : deviceDescription.output.name, "JACK"),
      description (std::move (deviceDescription)),
      server (std::move (serverToUse))
{
    setup.rate = description.rate;
    setup.blockSize = description.blockSize;
    setup.removedPorts = description.removedPorts;
    server->addChangeListener (this);
}

JackDevice::~JackDevice()
{
    server->removeChangeListener (this);
    close();
}

juce::StringArray JackDevice::getOutputChannelNames()
{
    return channelNamesOf (description.output);
}

juce::StringArray JackDevice::getInputChannelNames()
{
    return channelNamesOf (description.input);
}

/** Ignores sample rate and block size, which the server sets. */
juce::String JackDevice::open (const juce::BigInteger& inputs, const juce::BigInteger& outputs, double, int)
{
    close();
    setup.connections = { connectionsTo (description.input, inputs), connectionsTo (description.output, outputs) };
    opening = server->play (setup.connections);
    isDeviceOpen = true;
    if (opening.wait_for (jackTimeout) != std::future_status::ready)
        return {};

    auto start = opening.get();
    if (start.problem.isEmpty())
        setup = withLostConnections (std::move (start.setup));
    else
        close();
    return start.problem;
}

void JackDevice::close()
{
    stop();
    if (std::exchange (isDeviceOpen, false))
        server->stop().wait_for (jackTimeout);
}

bool JackDevice::isOpening() const
{
    return opening.valid() && opening.wait_for (0s) != std::future_status::ready;
}

bool JackDevice::isPlaying()
{
    return callback != nullptr && (isOpening() || server->isPlaying());
}

void JackDevice::start (juce::AudioIODeviceCallback* newCallback)
{
    stop();
    if (! isDeviceOpen || newCallback == nullptr)
        return;
    newCallback->audioDeviceAboutToStart (this);
    callback = newCallback;
    server->setCallback (callback, setup.connections);
}

void JackDevice::stop()
{
    if (auto* previous = std::exchange (callback, nullptr))
    {
        server->setCallback (nullptr, {});
        previous->audioDeviceStopped();
    }
}

/** Waits until all connections are made, as they come one after the other. While some are missing, the input picker
    would switch to another input. */
void JackDevice::changeListenerCallback (juce::ChangeBroadcaster*)
{
    const auto current = server->setup().connections;
    const auto hasAll = isEmpty (
        { subtract (setup.connections.inputs, current.inputs), subtract (setup.connections.outputs, current.outputs) });
    // On a busy machine, the server reports long after the loss of a connection that the other port was removed.
    startTimer (hasAll ? 100 : 500);
}

void JackDevice::timerCallback()
{
    if (isOpening())
        return; // until then, the server still has the setup of the previous device

    stopTimer();
    if (callback == nullptr || ! server->isPlaying())
        return;
    const auto previous = std::exchange (setup, withLostConnections (server->setup()));
    if (setup.rate == previous.rate && setup.blockSize == previous.blockSize
        && getActiveInputChannels() == channelsOf (previous.connections.inputs)
        && getActiveOutputChannels() == channelsOf (previous.connections.outputs))
        return;

    auto* const previousCallback = callback;
    stop();
    start (previousCallback);
    description.onChange();
}

/** Returns the connections that were lost because a client has left the server. Returns no inputs or no outputs if the
    player has connected another port in their place since. */
JackServer::Connections JackDevice::findLostConnections (const JackServer::Connections& current) const
{
    const auto find = [this] (const JackServer::Client& otherClient, const auto& before, const auto& now)
    {
        const auto mayBeLost =
            channelsOf (subtract (now, before)).isZero() && server->wereRemoved (otherClient.ports, setup.removedPorts);
        auto lost = subtract (before, now);
        for (auto& ports : lost)
            ports.strings.removeIf ([&] (const auto& port)
                                    { return ! mayBeLost || ! otherClient.ports.contains (port); });
        return lost;
    };
    return { find (description.input, setup.connections.inputs, current.inputs),
             find (description.output, setup.connections.outputs, current.outputs) };
}

/** Adds the connections that were lost because a client has left the server. */
JackServer::Setup JackDevice::withLostConnections (JackServer::Setup current) const
{
    const auto lost = findLostConnections (current.connections);
    if (isEmpty (lost))
        return current;

    const auto add = [] (std::vector<juce::StringArray>& connections, const std::vector<juce::StringArray>& others)
    {
        for (std::size_t i = 0; i < connections.size(); ++i)
            connections[i].addArray (others[i]);
    };
    add (current.connections.inputs, lost.inputs);
    add (current.connections.outputs, lost.outputs);
    current.removedPorts = setup.removedPorts;
    return current;
}

juce::String JackDevice::restoreConnections()
{
    auto lost = findLostConnections (server->setup().connections);
    if (isOpening() || isEmpty (lost))
    {
        attemptsWithOtherPorts = 0;
        return {};
    }

    const auto missing = channelsOf (lost.inputs).isZero() ? description.output.name : description.input.name;
    if (const auto hasOtherPorts = reconnecting.take (0ms))
        attemptsWithOtherPorts = *hasOtherPorts ? attemptsWithOtherPorts + 1 : 0;
    if (! reconnecting.isPending())
        reconnecting.adopt (server->reconnect (std::move (lost)));
    return missing;
}

juce::BigInteger JackDevice::getActiveOutputChannels() const
{
    return channelsOf (setup.connections.outputs);
}

juce::BigInteger JackDevice::getActiveInputChannels() const
{
    return channelsOf (setup.connections.inputs);
}

} // namespace wrenamp
