#pragma once

#include "engine/AudioBlock.h"

#include <atomic>
#include <cmath>

namespace wrenamp
{

/** A recorded riff that plays in place of the guitar. */
class DemoRiff
{
public:
    /** Message thread only. An empty buffer removes the riff. */
    void set (juce::AudioBuffer<float> newSamples, double newSampleRate)
    {
        while (busy.exchange (true, std::memory_order_acquire))
            juce::Thread::yield(); // the audio thread holds the lock for less than a block

        std::swap (samples, newSamples);
        sampleRate = newSampleRate;
        position = 0.0;
        busy.store (false, std::memory_order_release);
    }

    std::atomic<bool> playing { false };

    /** Restarts the riff with the next block. Thread-safe. */
    void rewind() noexcept { rewound.store (true, std::memory_order_relaxed); }

    /** Audio thread only. Leaves the block unchanged while no riff plays, or while set() replaces it. */
    void process (const AudioBlock& block, double deviceRate) noexcept
    {
        if (! playing.load (std::memory_order_relaxed) || busy.exchange (true, std::memory_order_acquire))
            return;

        if (rewound.exchange (false, std::memory_order_relaxed))
            position = 0.0;

        if (const auto length = samples.getNumSamples(); length > 0)
        {
            const auto step = sampleRate > 0.0 && deviceRate > 0.0 ? sampleRate / deviceRate : 1.0;
            for (int i = 0; i < block.numSamples; ++i)
            {
                const auto index = static_cast<int> (position) % length;
                for (int channel = 0; channel < block.numChannels; ++channel)
                    block[channel][i] = samples.getSample (std::min (channel, samples.getNumChannels() - 1), index);

                position += step;
                if (position >= length)
                    position = std::fmod (position, static_cast<double> (length)); // a step may be longer than the riff
            }
        }
        busy.store (false, std::memory_order_release);
    }

private:
    juce::AudioBuffer<float> samples;
    double sampleRate = 0.0;
    double position = 0.0;
    std::atomic<bool> busy { false };
    std::atomic<bool> rewound { false };
};

} // namespace wrenamp
