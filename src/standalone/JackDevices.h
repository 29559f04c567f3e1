#pragma once

#include "standalone/JackDevice.h"

namespace wrenamp
{

/** The JACK server's clients as sound devices. */
class JackDevices final : public juce::AudioIODeviceType
{
public:
    JackDevices() : AudioIODeviceType ("JACK") {}
    ~JackDevices() override;

    /** What there is to show. The answer may never come. */
    std::future<JackServer::Surroundings> search() { return server->look(); }
    void show (JackServer::Surroundings found) { surroundings = std::move (found); }

    /** Perhaps with nobody to play to. */
    bool isRunning() const { return surroundings.rate > 0.0; }

    void scanForDevices() override {} // whoever may wait searches
    juce::StringArray getDeviceNames (bool wantInputNames) const override;
    int getDefaultDeviceIndex (bool) const override { return 0; }
    int getIndexOfDevice (juce::AudioIODevice*, bool asInput) const override;
    bool hasSeparateInputsAndOutputs() const override { return true; }
    juce::AudioIODevice* createDevice (const juce::String& outputName, const juce::String& inputName) override;

private:
    JackServer::Neighbour neighbourCalled (const juce::String& name, bool asInput) const;

    const std::shared_ptr<JackServer> server = std::make_shared<JackServer>();
    JackServer::Surroundings surroundings;
};

} // namespace wrenamp
