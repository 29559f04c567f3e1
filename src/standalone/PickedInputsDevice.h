#pragma once

#include <juce_audio_devices/juce_audio_devices.h>

namespace wrenamp
{

/** The sound device as the AudioProcessorPlayer sees it: with as many inputs as outputs, but at most two. The
    AudioProcessorPlayer adapts the processor to the device. With eight inputs it would find no layout, and with one
    input it would make a stereo amplifier mono. The real number of inputs does not matter, because the input picker
    fills all channels. */
class PickedInputsDevice final : public juce::AudioIODevice
{
public:
    explicit PickedInputsDevice (juce::AudioIODevice& deviceToShow)
        : AudioIODevice (deviceToShow.getName(), deviceToShow.getTypeName()), device (deviceToShow)
    {
    }

    juce::BigInteger getActiveInputChannels() const override
    {
        juce::BigInteger channels;
        channels.setRange (0, juce::jlimit (1, 2, device.getActiveOutputChannels().countNumberOfSetBits()), true);
        return channels;
    }

    juce::BigInteger getActiveOutputChannels() const override { return device.getActiveOutputChannels(); }
    juce::StringArray getOutputChannelNames() override { return device.getOutputChannelNames(); }
    juce::StringArray getInputChannelNames() override { return device.getInputChannelNames(); }
    juce::Array<double> getAvailableSampleRates() override { return device.getAvailableSampleRates(); }
    juce::Array<int> getAvailableBufferSizes() override { return device.getAvailableBufferSizes(); }
    int getDefaultBufferSize() override { return device.getDefaultBufferSize(); }
    bool isOpen() override { return device.isOpen(); }
    bool isPlaying() override { return device.isPlaying(); }
    juce::String getLastError() override { return device.getLastError(); }
    int getCurrentBufferSizeSamples() override { return device.getCurrentBufferSizeSamples(); }
    double getCurrentSampleRate() override { return device.getCurrentSampleRate(); }
    int getCurrentBitDepth() override { return device.getCurrentBitDepth(); }
    int getOutputLatencyInSamples() override { return device.getOutputLatencyInSamples(); }
    int getInputLatencyInSamples() override { return device.getInputLatencyInSamples(); }

    // Only the StandalonePluginHolder may open, close, start and stop the device.
    juce::String open (const juce::BigInteger&, const juce::BigInteger&, double, int) override { return "in use"; }
    void close() override {}
    void start (juce::AudioIODeviceCallback*) override {}
    void stop() override {}

private:
    juce::AudioIODevice& device;
};

} // namespace wrenamp
