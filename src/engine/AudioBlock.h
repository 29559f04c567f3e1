#pragma once

#include "dsp/RollingSpectrumTap.h"
#include "dsp/Smoothing.h"
#include "engine/Levels.h"
#include "engine/StageFader.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace wrenamp
{

/** One block of audio, processed in place. It has one or two channels, whatever number the sound device sends. */
struct AudioBlock
{
    static constexpr int maxChannels = 2;

    float* const* channels = nullptr;
    int numChannels = 0;
    int numSamples = 0;
    dsp::Pace pace = dsp::Pace::glide;

    float* operator[] (int channel) const noexcept { return channels[channel]; }
    AudioBlock first (int maximum) const noexcept
    {
        return { channels, std::min (maximum, numChannels), numSamples, pace };
    }
    /** Returns the same block with Pace::glide. For gains after an effect or cabinet whose old tail still sounds when
        the preset changes: a jump would click. */
    AudioBlock gliding() const noexcept { return { channels, numChannels, numSamples }; }
};

inline float peakOf (const AudioBlock& block) noexcept
{
    auto peak = 0.0f;
    for (int channel = 0; channel < block.numChannels; ++channel)
        peak = std::max (peak, peakOf (block[channel], block.numSamples));
    return peak;
}

/** Crossfades from dry (0) to wet (1) along the ramp, in place in `wet`. */
inline void crossfade (const AudioBlock& dry, const AudioBlock& wet, const compressor::OnOffRamp& ramp) noexcept
{
    for (int channel = 0; channel < wet.numChannels; ++channel)
        crossfade (dry[channel], wet[channel], wet.numSamples, ramp);
}

/** Crossfades the second channel from a copy of the first one (0) to its own signal (1) along the ramp. */
inline void crossfadeSecondChannel (const AudioBlock& block, const compressor::OnOffRamp& ramp) noexcept
{
    if (block.numChannels < 2 || (! ramp.ramping && ramp.end == 1.0f))
        return;

    if (ramp.ramping)
        crossfade (block[0], block[1], block.numSamples, ramp);
    else
        juce::FloatVectorOperations::copy (block[1], block[0], block.numSamples);
}

/** Passes the first channel to the spectrum display that reads this tap. */
inline void feed (SpectrumTap& tap, const AudioBlock& block, int order, double sampleRate) noexcept
{
    tap.append (block[0], block.numSamples);
    tap.publishWhenDue (order, sampleRate);
}

/** Buffer for a copy of a block, such as the dry signal for a crossfade. */
class BlockBuffer
{
public:
    /** Call only while audio is stopped. */
    void prepare (int maximumSamples)
    {
        for (auto& channel : samples)
            channel.assign (static_cast<std::size_t> (maximumSamples), 0.0f);
        pointers = { samples[0].data(), samples[1].data() };
    }

    /** Returns the buffer as a block of this size, with the samples that were last written to it. */
    AudioBlock like (const AudioBlock& block) const noexcept
    {
        return { pointers.data(), block.numChannels, block.numSamples };
    }

    AudioBlock copyOf (const AudioBlock& block) const noexcept
    {
        for (int channel = 0; channel < block.numChannels; ++channel)
            juce::FloatVectorOperations::copy (
                pointers[static_cast<std::size_t> (channel)], block[channel], block.numSamples);
        return like (block);
    }

private:
    std::array<std::vector<float>, AudioBlock::maxChannels> samples;
    std::array<float*, AudioBlock::maxChannels> pointers {};
};

/** A gain that moves to each new value in a linear ramp, over one block or `rampSeconds`, whichever is longer: a faster
    change would click. */
class BlockGain
{
public:
    /** Call only while audio is stopped. The next block starts at its target gain, without a ramp. */
    void prepare (double sampleRate, double rampSeconds = 0.01) noexcept
    {
        shortestRamp = static_cast<int> (rampSeconds * sampleRate);
        isNew = true;
    }

    void process (const AudioBlock& block, float wanted) noexcept
    {
        if (std::exchange (isNew, false) || block.pace == dsp::Pace::jump)
        {
            gain = target = wanted;
            samplesLeft = 0;
        }
        if (wanted != target)
        {
            target = wanted;
            samplesLeft = std::max (block.numSamples, shortestRamp);
            step = (target - gain) / static_cast<float> (samplesLeft);
        }

        const auto ramp = std::min (samplesLeft, block.numSamples);
        for (int channel = 0; channel < block.numChannels; ++channel)
        {
            for (int i = 0; i < ramp; ++i)
                block[channel][i] *= gain + static_cast<float> (i) * step;
            if (target != 1.0f)
                juce::FloatVectorOperations::multiply (block[channel] + ramp, target, block.numSamples - ramp);
        }

        samplesLeft -= ramp;
        gain = samplesLeft == 0 ? target : gain + static_cast<float> (ramp) * step;
    }

    /** The gain at the end of the last block. */
    float get() const noexcept { return gain; }

private:
    float gain = 1.0f;
    float target = 1.0f;
    float step = 0.0f;
    int samplesLeft = 0;
    int shortestRamp = 480;
    bool isNew = true;
};

} // namespace wrenamp
