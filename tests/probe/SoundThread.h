#pragma once

#include "probe/Probe.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <algorithm>
#include <chrono>
#include <thread>

namespace wrenamp::probe
{

/** Plays a processor in real time, as a sound device would. */
class SoundThread final : private juce::Thread
{
public:
    static constexpr int sampleRate = 48000;
    static constexpr int blockSize = 64;

    /** The processor must be prepared, and must outlive this object. */
    explicit SoundThread (juce::AudioProcessor& processorToPlay) : Thread ("sound"), processor (processorToPlay)
    {
        startThread (Priority::highest);
    }

    ~SoundThread() override { stopThread (-1); }

    /** Plays the sound once, starting now. A mono sound goes to both inputs. */
    void play (const Sound& next)
    {
        const juce::ScopedLock betweenBlocks (processor.getCallbackLock());
        sound = next;
        position = 0;
    }

private:
    void run() override
    {
        using Clock = std::chrono::steady_clock;
        constexpr auto blockLength = Clock::duration (std::chrono::seconds (1)) * blockSize / sampleRate;
        constexpr auto maxDelay = std::chrono::milliseconds (20);

        // When this thread is more than 20 ms late, the missed time is dropped, as with a sound device.
        for (auto due = Clock::now(); ! threadShouldExit(); due = std::max (due + blockLength, Clock::now() - maxDelay))
        {
            std::this_thread::sleep_until (due);
            playBlock();
        }
    }

    void playBlock()
    {
        const juce::ScopedLock lock (processor.getCallbackLock());
        const auto length = std::min (blockSize, sound.samples.getNumSamples() - position);
        block.clear();
        for (int channel = 0; length > 0 && channel < block.getNumChannels(); ++channel)
        {
            const auto source = std::min (channel, sound.samples.getNumChannels() - 1);
            block.copyFrom (channel, 0, sound.samples, source, position, length);
        }
        position += length;
        processor.processBlock (block, noMidi);
    }

    juce::AudioProcessor& processor;
    juce::AudioBuffer<float> block { 2, blockSize };
    juce::MidiBuffer noMidi;
    Sound sound;
    int position = 0;
};

} // namespace wrenamp::probe
