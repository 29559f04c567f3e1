#include "standalone/JackDevices.h"

namespace wrenamp
{

JackDevices::~JackDevices()
{
    // Stop playing before the program ends. Otherwise other clients of the server have dropouts.
    server->stop().wait_for (std::chrono::seconds (1));
}

juce::StringArray JackDevices::getDeviceNames (bool wantInputNames) const
{
    juce::StringArray names;
    for (const auto& otherClient : wantInputNames ? serverInfo.inputs : serverInfo.outputs)
        names.add (otherClient.name);
    return names;
}

int JackDevices::getIndexOfDevice (juce::AudioIODevice* device, bool asInput) const
{
    const auto* jackDevice = dynamic_cast<JackDevice*> (device);
    if (jackDevice == nullptr)
        return -1;
    const auto& description = jackDevice->description;
    return getDeviceNames (asInput).indexOf (asInput ? description.input.name : description.output.name);
}

JackServer::Client JackDevices::clientNamed (const juce::String& name, bool asInput) const
{
    for (const auto& otherClient : asInput ? serverInfo.inputs : serverInfo.outputs)
        if (otherClient.name == name)
            return otherClient;
    return {};
}

juce::AudioIODevice* JackDevices::createDevice (const juce::String& outputName, const juce::String& inputName)
{
    // Send no message about a device that is no longer listed: JUCE would open any other device in its place.
    const auto onChange = [this, name = outputName.isEmpty() ? inputName : outputName]
    {
        if (getDeviceNames (false).contains (name) || getDeviceNames (true).contains (name))
            callDeviceChangeListeners();
    };
    JackDevice::Description device {
        clientNamed (inputName, true), clientNamed (outputName, false), serverInfo.rate, serverInfo.blockSize, onChange,
        serverInfo.removedPorts
    };
    if (device.input.name.isEmpty() && device.output.name.isEmpty())
        return nullptr;
    return new JackDevice (server, std::move (device));
}

} // namespace wrenamp
