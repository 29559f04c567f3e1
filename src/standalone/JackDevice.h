#pragma once

#include "standalone/AsyncCall.h"
#include "standalone/JackServer.h"

namespace wrenamp
{

/** A sound device that plays to one client of the JACK server and records from another or the same one. Its active
    channels are those whose ports are connected, also if another program has connected them. */
class JackDevice final : public juce::AudioIODevice, private juce::ChangeListener, private juce::Timer
{
public:
    /** A client without a name means that there is no input or no output. */
    struct Description
    {
        JackServer::Client input, output;
        double rate = 0.0;
        int blockSize = 0;
        std::function<void()> onChange;
        int removedPorts = 0; // result of countRemovedPorts() when the clients were listed
    };

    JackDevice (std::shared_ptr<JackServer>, Description);
    ~JackDevice() override;

    const Description description;

    /** Restores the connections to clients that have left the server and come back, because JACK does not. Returns the
        name of the missing client, or an empty string when all connections exist. */
    juce::String restoreConnections();

    /** Returns true if a missing client has come back with other ports, so that the device must be created again. */
    bool isOutdated() const { return attemptsWithOtherPorts > 1; }

    bool isConnected() const { return ! getActiveInputChannels().isZero() || ! getActiveOutputChannels().isZero(); }

    /** Returns true while the server has not finished the last open(). */
    bool isOpening() const;

    juce::StringArray getOutputChannelNames() override;
    juce::StringArray getInputChannelNames() override;
    juce::Array<double> getAvailableSampleRates() override { return { setup.rate }; }
    juce::Array<int> getAvailableBufferSizes() override { return { setup.blockSize }; }
    int getDefaultBufferSize() override { return setup.blockSize; }

    juce::String
    open (const juce::BigInteger& inputs, const juce::BigInteger& outputs, double rate, int blockSize) override;
    void close() override;
    bool isOpen() override { return isDeviceOpen; }
    void start (juce::AudioIODeviceCallback*) override;
    void stop() override;
    bool isPlaying() override;
    juce::String getLastError() override { return {}; }

    int getCurrentBufferSizeSamples() override { return setup.blockSize; }
    double getCurrentSampleRate() override { return setup.rate; }
    int getCurrentBitDepth() override { return 32; }
    juce::BigInteger getActiveOutputChannels() const override;
    juce::BigInteger getActiveInputChannels() const override;
    int getOutputLatencyInSamples() override { return server->outputLatency.load (std::memory_order_relaxed); }
    int getInputLatencyInSamples() override { return server->inputLatency.load (std::memory_order_relaxed); }
    int getXRunCount() const noexcept override { return server->interruptions.load (std::memory_order_relaxed); }

private:
    void changeListenerCallback (juce::ChangeBroadcaster*) override;
    void timerCallback() override;
    JackServer::Connections findLostConnections (const JackServer::Connections& current) const;
    JackServer::Setup withLostConnections (JackServer::Setup) const;

    const std::shared_ptr<JackServer> server;
    std::future<JackServer::StartResult> opening;
    AsyncCall<bool> reconnecting;
    int attemptsWithOtherPorts = 0; // in a row; the first may only mean that the client has not created all ports yet
    bool isDeviceOpen = false;
    // Includes connections that were lost because a client has left. `removedPorts` is then the count before this loss.
    JackServer::Setup setup;
    juce::AudioIODeviceCallback* callback = nullptr;
};

} // namespace wrenamp
