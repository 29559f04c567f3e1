#pragma once

#include "standalone/JackServer.h"

namespace wrenamp
{

/** Plays to one neighbour on the JACK server and listens to another one, or to the same. The connected ports count as
    its channels, whoever has connected them. */
class JackDevice final : public juce::AudioIODevice, private juce::ChangeListener, private juce::Timer
{
public:
    /** Without a name, a neighbour stands for none. */
    struct Description
    {
        JackServer::Neighbour input, output;
        double rate = 0.0;
        int blockSize = 0;
        std::function<void()> tellOfChange;
        int departures = 0; // that the server had seen when it told of the neighbours
    };

    JackDevice (std::shared_ptr<JackServer>, Description);
    ~JackDevice() override;

    const Description description;

    /** A neighbour that leaves takes its cables along, even if only for a moment, and when it is back nobody plugs them
        in again. This tries to, and names the neighbour until it has worked. */
    juce::String bringBackCables();

    /** The server takes its time. */
    bool isOpening() const;

    juce::StringArray getOutputChannelNames() override;
    juce::StringArray getInputChannelNames() override;
    juce::Array<double> getAvailableSampleRates() override { return { shape.rate }; }
    juce::Array<int> getAvailableBufferSizes() override { return { shape.blockSize }; }
    int getDefaultBufferSize() override { return shape.blockSize; }

    juce::String
    open (const juce::BigInteger& inputs, const juce::BigInteger& outputs, double rate, int blockSize) override;
    void close() override;
    bool isOpen() override { return isTaken; }
    void start (juce::AudioIODeviceCallback*) override;
    void stop() override;
    bool isPlaying() override;
    juce::String getLastError() override { return {}; }

    int getCurrentBufferSizeSamples() override { return shape.blockSize; }
    double getCurrentSampleRate() override { return shape.rate; }
    int getCurrentBitDepth() override { return 32; }
    juce::BigInteger getActiveOutputChannels() const override;
    juce::BigInteger getActiveInputChannels() const override;
    int getOutputLatencyInSamples() override { return server->outputLatency.load (std::memory_order_relaxed); }
    int getInputLatencyInSamples() override { return server->inputLatency.load (std::memory_order_relaxed); }
    int getXRunCount() const noexcept override { return server->interruptions.load (std::memory_order_relaxed); }

private:
    void changeListenerCallback (juce::ChangeBroadcaster*) override;
    void timerCallback() override;
    JackServer::Shape withLostCables (JackServer::Shape) const;

    const std::shared_ptr<JackServer> server;
    int departures = description.departures; // whoever left before has its cables back
    std::future<JackServer::Start> opening;
    std::future<void> pluggingIn;
    bool isTaken = false;
    JackServer::Shape shape; // as the callback knows it, with the cables of a neighbour that is away
    juce::AudioIODeviceCallback* callback = nullptr;
};

} // namespace wrenamp
