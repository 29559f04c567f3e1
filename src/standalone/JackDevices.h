#pragma once

#include "standalone/Inquiry.h"
#include "standalone/JackDevice.h"

namespace wrenamp
{

/** Lists the clients of the JACK server as sound devices. */
class JackDevices final : public juce::AudioIODeviceType
{
public:
    JackDevices() : AudioIODeviceType ("JACK") {}
    ~JackDevices() override;

    /** Starts a search for clients in the background, unless one is running. If the server hangs, the search never
        ends. */
    void search()
    {
        if (finishSearch ({}))
            searching.expect (server->look());
    }

    /** Updates the list of clients when the search has ended. Returns false if it is still running after the waiting
        time. */
    bool finishSearch (std::chrono::milliseconds waitingTime) { return searching.update (serverInfo, waitingTime); }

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
    Inquiry<JackServer::ServerInfo> searching;
};

} // namespace wrenamp
