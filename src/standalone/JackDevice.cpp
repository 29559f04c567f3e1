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

/** Returns the port to connect to each channel. It is empty for channels that are switched off. */
juce::StringArray portNamesFor (const JackServer::Client& otherClient, const juce::BigInteger& channels)
{
    auto portNames = otherClient.ports;
    for (int channel = 0; channel < portNames.size(); ++channel)
        if (! channels[channel])
            portNames.set (channel, {});
    return portNames;
}

std::vector<bool> connectionsOf (const juce::StringArray& portNames)
{
    std::vector<bool> connected;
    for (const auto& portName : portNames)
        connected.push_back (portName.isNotEmpty());
    return connected;
}

bool isEmpty (const JackServer::PortNames& ports)
{
    return (ports.inputs.joinIntoString ({}) + ports.outputs.joinIntoString ({})).isEmpty();
}

juce::StringArray join (const std::vector<juce::StringArray>& lists)
{
    juce::StringArray joined;
    for (const auto& list : lists)
        joined.addArray (list);
    joined.removeEmptyStrings();
    return joined;
}

bool containsAll (const std::vector<juce::StringArray>& lists, const std::vector<juce::StringArray>& others)
{
    const auto names = join (lists);
    const auto otherNames = join (others);
    return std::all_of (otherNames.begin(), otherNames.end(), [&] (const auto& name) { return names.contains (name); });
}

juce::BigInteger channelsOf (const std::vector<bool>& connected)
{
    juce::BigInteger channels;
    for (std::size_t i = 0; i < connected.size(); ++i)
        channels.setBit (static_cast<int> (i), connected[i]);
    return channels;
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
    JackServer::PortNames portNames { portNamesFor (description.input, inputs),
                                      portNamesFor (description.output, outputs) };
    setup.inputs = connectionsOf (portNames.inputs);
    setup.outputs = connectionsOf (portNames.outputs);
    connections = { { portNames.inputs.begin(), portNames.inputs.end() },
                    { portNames.outputs.begin(), portNames.outputs.end() } };
    opening = server->play (std::move (portNames));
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
    server->setCallback (callback, setup);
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
    removedAtChange = server->countRemovedPorts();
    hasWaitedForRemoval = false;
    startTimer (100);
}

void JackDevice::timerCallback()
{
    if (isOpening())
        return; // until then, the server still has the setup of the previous device

    stopTimer();
    const auto current = server->setup();
    if (callback == nullptr || ! server->isPlaying())
        return;
    auto latest = withLostConnections (current);
    if (! hasWaitedForRemoval
        && ! (containsAll (current.connections.inputs, connections.inputs)
              && containsAll (current.connections.outputs, connections.outputs)))
    {
        // On a busy machine, the server reports long after the loss of a connection that the other port was removed.
        hasWaitedForRemoval = true;
        startTimer (500);
    }
    else if (isEmpty (findLostPorts (current)))
    {
        removedPorts = removedAtChange;
        connections = current.connections;
    }
    if (latest == setup)
        return;

    auto* const previousCallback = callback;
    stop();
    setup = std::move (latest);
    start (previousCallback);
    description.onChange();
}

/** Returns for each of our ports one that it was connected to when the other client left the server. The other names
    are empty, also all inputs or all outputs if the player has connected another port in their place since. */
JackServer::PortNames JackDevice::findLostPorts (const JackServer::Setup& current) const
{
    const auto find = [this] (const JackServer::Client& otherClient, const auto& before, const auto& now)
    {
        const auto mayBeLost = containsAll (before, now) && server->wereRemoved (otherClient.ports, removedPorts);
        const auto isLost = [&, connected = join (now)] (const juce::String& port)
        { return mayBeLost && otherClient.ports.contains (port) && ! connected.contains (port); };
        juce::StringArray lost;
        for (const auto& ports : before)
        {
            const auto* const port = std::find_if (ports.begin(), ports.end(), isLost);
            lost.add (port == ports.end() ? juce::String() : *port);
        }
        return lost;
    };
    return { find (description.input, connections.inputs, current.connections.inputs),
             find (description.output, connections.outputs, current.connections.outputs) };
}

/** Adds the connections that were lost because a client has left the server. */
JackServer::Setup JackDevice::withLostConnections (JackServer::Setup current) const
{
    const auto lost = findLostPorts (current);
    const auto add = [] (const juce::StringArray& ports, std::vector<bool>& connected)
    {
        for (std::size_t i = 0; i < connected.size(); ++i)
            connected[i] = connected[i] || ports[static_cast<int> (i)].isNotEmpty();
    };
    add (lost.inputs, current.inputs);
    add (lost.outputs, current.outputs);
    return current;
}

juce::String JackDevice::restoreConnections()
{
    auto lost = findLostPorts (server->setup());
    if (isOpening() || isEmpty (lost))
    {
        attemptsWithOtherPorts = 0;
        return {};
    }

    const auto missing = lost.inputs.joinIntoString ({}).isEmpty() ? description.output.name : description.input.name;
    if (const auto hasOtherPorts = reconnecting.take (0ms))
        attemptsWithOtherPorts = *hasOtherPorts ? attemptsWithOtherPorts + 1 : 0;
    if (! reconnecting.isPending())
        reconnecting.adopt (server->reconnect (std::move (lost)));
    return missing;
}

juce::BigInteger JackDevice::getActiveOutputChannels() const
{
    return channelsOf (setup.outputs);
}

juce::BigInteger JackDevice::getActiveInputChannels() const
{
    return channelsOf (setup.inputs);
}

} // namespace wrenamp
