#include "standalone/JackDevice.h"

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
    if (latest == current)
        removedPorts = removedAtChange;
    if (latest == setup)
        return;

    auto* const previousCallback = callback;
    stop();
    setup = std::move (latest);
    start (previousCallback);
    description.onChange();
}

/** Adds the connections that were lost because a client has left the server. If other connections exist instead,
    the player has made them. */
JackServer::Setup JackDevice::withLostConnections (JackServer::Setup current) const
{
    const auto addLost = [this] (const JackServer::Client& otherClient, const auto& before, auto& connected)
    {
        if (channelsOf (connected).isZero() && server->wereRemoved (otherClient.ports, removedPorts))
            connected = before;
    };
    addLost (description.input, setup.inputs, current.inputs);
    addLost (description.output, setup.outputs, current.outputs);
    return current;
}

juce::String JackDevice::restoreConnections()
{
    const auto current = server->setup();
    const auto before = withLostConnections (current);
    if (isOpening() || before == current)
    {
        attemptsWithOtherPorts = 0;
        return {};
    }

    const auto lostPorts = [] (const JackServer::Client& otherClient, const auto& connected, const auto& stillConnected)
    { return portNamesFor (otherClient, channelsOf (connected) ^ channelsOf (stillConnected)); };
    if (const auto hasOtherPorts = reconnecting.take (0ms))
        attemptsWithOtherPorts = *hasOtherPorts ? attemptsWithOtherPorts + 1 : 0;
    if (! reconnecting.isPending())
        reconnecting.adopt (server->reconnect ({ lostPorts (description.input, before.inputs, current.inputs),
                                                 lostPorts (description.output, before.outputs, current.outputs) }));
    return before.inputs == current.inputs ? description.output.name : description.input.name;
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
