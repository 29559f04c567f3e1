#pragma once

#include "standalone/AlsaStream.h"

#include <juce_audio_devices/juce_audio_devices.h>

#include <atomic>
#include <memory>

namespace wrenamp
{

/** A sound device of the desktop that nobody has to wait for. One thread opens, plays and closes it, and owns all that
   it touches: when a sound server holds it for ever, the device lets it go. */
class AlsaDevice final : public juce::AudioIODevice
{
public:
    /** What is known of a device before it is opened. */
    struct Description
    {
        struct Side
        {
            juce::String name; // for the player
            juce::String id;   // for the ALSA library; empty for none
            juce::StringArray channels;
            int minChannels = 0;
        };

        Side input, output;
        juce::Array<double> rates;
        double usualRate = 0.0;
        int smallestBlock = 0;
        int blocksAhead = 1;                                // what is still to be played when the next block comes in
        juce::String problem;                               // why it cannot play
        std::shared_ptr<const std::atomic<bool>> hasGuitar; // while it is false, the inputs are silent
    };

    explicit AlsaDevice (Description);
    ~AlsaDevice() override;

    const Description description;

    /** False while something else comes in. */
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
