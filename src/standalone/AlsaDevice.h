#pragma once

#include "standalone/AlsaStream.h"

#include <juce_audio_devices/juce_audio_devices.h>

#include <atomic>
#include <memory>

namespace wrenamp
{

/** An ALSA sound device that never blocks its caller for long. A thread of its own opens, plays and closes the streams
    and owns all their data. If a sound server blocks that thread for ever, the device abandons it. */
class AlsaDevice final : public juce::AudioIODevice
{
public:
    /** Properties of a device that is not open yet. */
    struct Description
    {
        struct Endpoint
        {
            juce::String name; // displayed to the player
            juce::String id;   // ALSA's name for the device; empty if there is no input or no output
            juce::StringArray channels;
            int minChannels = 0;
        };

        Endpoint input, output;
        juce::Array<double> rates;
        double defaultRate = 0.0;
        int minBlockSize = 0;
        int blocksAhead = 1;                                // output latency in blocks
        juce::String problem;                               // why the device cannot play, or empty
        std::shared_ptr<const std::atomic<bool>> hasGuitar; // the inputs are muted while this is false; may be null
    };

    explicit AlsaDevice (Description);
    ~AlsaDevice() override;

    const Description description;

    /** Returns false while the inputs are muted because the server delivers another input than the guitar. */
    bool hasGuitar() const { return description.hasGuitar == nullptr || *description.hasGuitar; }

    juce::StringArray getOutputChannelNames() override { return description.output.channels; }
    juce::StringArray getInputChannelNames() override { return description.input.channels; }
    juce::Array<double> getAvailableSampleRates() override { return description.rates; }
    juce::Array<int> getAvailableBufferSizes() override;
    int getDefaultBufferSize() override;

    juce::String
    open (const juce::BigInteger& inputs, const juce::BigInteger& outputs, double rate, int blockSize) override;
    void close() override;
    bool isOpen() override { return session != nullptr; }
    void start (juce::AudioIODeviceCallback*) override;
    void stop() override;
    bool isPlaying() override;
    juce::String getLastError() override { return description.problem; }

    int getCurrentBufferSizeSamples() override { return blockSize; }
    double getCurrentSampleRate() override { return rate; }
    int getCurrentBitDepth() override { return 32; }
    juce::BigInteger getActiveOutputChannels() const override { return activeOutputs; }
    juce::BigInteger getActiveInputChannels() const override { return activeInputs; }
    int getOutputLatencyInSamples() override;
    int getInputLatencyInSamples() override;
    int getXRunCount() const noexcept override;

private:
    class Session;

    std::shared_ptr<Session> session;
    juce::AudioIODeviceCallback* callback = nullptr;
    juce::BigInteger activeInputs, activeOutputs;
    double rate;
    int blockSize = 0;
};

} // namespace wrenamp
