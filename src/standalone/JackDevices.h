#pragma once

#include "standalone/AsyncCall.h"
#include "standalone/JackDevice.h"

namespace wrenamp
{

/** Lists the clients of the JACK server as sound devices. */
class JackDevices final : public juce::AudioIODeviceType
{
public:
    JackDevices() : AudioIODeviceType ("JACK") {}
    ~JackDevices() override;

    /** Starts a search in the background, unless one is running. It never ends if the server hangs. */
    void search()
    {
        if (finishSearch ({}))
            searching.adopt (server->readServerInfo());
    }

    /** Waits for the search and updates the list of clients. Returns false if the search is still running. */
    bool finishSearch (std::chrono::milliseconds timeout) { return searching.update (serverInfo, timeout); }

    /** Returns true when the last search has found a server, even one without other clients. */
    bool isRunning() const { return serverInfo.rate > 0.0; }

    void scanForDevices() override {} // see search()
    juce::StringArray getDeviceNames (bool wantInputNames) const override;
    int getDefaultDeviceIndex (bool) const override { return 0; }
    int getIndexOfDevice (juce::AudioIODevice*, bool asInput) const override;
    bool hasSeparateInputsAndOutputs() const override { return true; }
    juce::AudioIODevice* createDevice (const juce::String& outputName, const juce::String& inputName) override;

private:
    JackServer::Client clientNamed (const juce::String& name, bool asInput) const;

    const std::shared_ptr<JackServer> server = std::make_shared<JackServer>();
    JackServer::ServerInfo serverInfo;
    AsyncCall<JackServer::ServerInfo> searching;
};

} // namespace wrenamp
