#pragma once

#include "standalone/Inquiry.h"
#include "standalone/JackDevice.h"

namespace wrenamp
{

/** The JACK server's clients as sound devices. */
class JackDevices final : public juce::AudioIODeviceType
{
public:
    JackDevices() : AudioIODeviceType ("JACK") {}
    ~JackDevices() override;

    /** Looks for clients anew, once the last search is over. A server that hangs never ends it. */
    void search()
    {
        if (finishSearch ({}))
            searching.expect (server->look());
    }

    /** Lists what was found. False while the search goes on. */
    bool finishSearch (std::chrono::milliseconds waitingTime) { return searching.update (surroundings, waitingTime); }

    /** Perhaps with nobody to play to. */
    bool isRunning() const { return surroundings.rate > 0.0; }

    void scanForDevices() override {} // see search()
    juce::StringArray getDeviceNames (bool wantInputNames) const override;
    int getDefaultDeviceIndex (bool) const override { return 0; }
    int getIndexOfDevice (juce::AudioIODevice*, bool asInput) const override;
    bool hasSeparateInputsAndOutputs() const override { return true; }
    juce::AudioIODevice* createDevice (const juce::String& outputName, const juce::String& inputName) override;

private:
    JackServer::Neighbour neighbourCalled (const juce::String& name, bool asInput) const;

    const std::shared_ptr<JackServer> server = std::make_shared<JackServer>();
    JackServer::Surroundings surroundings;
    Inquiry<JackServer::Surroundings> searching;
};

} // namespace wrenamp
