#pragma once

#include "dsp/RollingSpectrumTap.h"

#include <juce_audio_basics/juce_audio_basics.h>

#include <algorithm>
#include <array>
#include <vector>

namespace wrenamp
{

/** The sound of one block, worked on in place. The chain has one or two lanes whatever the device sends. */
struct Lanes
{
    static constexpr int most = 2;

    float* const* channels = nullptr;
    int count = 0;
    int numSamples = 0;

    float* operator[] (int lane) const noexcept { return channels[lane]; }
    Lanes first (int lanes) const noexcept { return { channels, std::min (lanes, count), numSamples }; }
};

/** The order of the spectra behind pictures that have none of their own. */
inline constexpr int quickSpectrum = 11;

/** Shows the first lane to whoever draws its spectrum. */
inline void feed (SpectrumTap& tap, const Lanes& block, int order, double sampleRate) noexcept
{
    tap.append (block[0], block.numSamples);
    tap.publishWhenDue (order, sampleRate);
}

/** Room for a second version of a block, such as the dry sound beside a stage that fades. */
class LaneBuffer
{
public:
    /** While no block runs. */
    void prepare (int maximumSamples)
    {
        for (auto& lane : samples)
            lane.assign (static_cast<std::size_t> (maximumSamples), 0.0f);
        pointers = { samples[0].data(), samples[1].data() };
    }

    Lanes like (const Lanes& block) const noexcept { return { pointers.data(), block.count, block.numSamples }; }

    Lanes copyOf (const Lanes& block) const noexcept
    {
        for (int lane = 0; lane < block.count; ++lane)
            juce::FloatVectorOperations::copy (
                pointers[static_cast<std::size_t> (lane)], block[lane], block.numSamples);
        return like (block);
    }

private:
    std::array<std::vector<float>, Lanes::most> samples;
    std::array<float*, Lanes::most> pointers {};
};

/** A gain that reaches a new value in the course of one block. */
class BlockGain
{
public:
    explicit BlockGain (float startGain = 1.0f) : last (startGain) {}

    void process (const Lanes& block, float gain) noexcept
    {
        for (int lane = 0; lane < block.count; ++lane)
            multiply (block[lane], block.numSamples, gain);
        last = gain;
    }

private:
    void multiply (float* samples, int numSamples, float gain) const noexcept
    {
        if (gain == 1.0f && last == 1.0f)
            return;

        if (gain == last)
        {
            juce::FloatVectorOperations::multiply (samples, gain, numSamples);
            return;
        }

        const auto step = (gain - last) / static_cast<float> (numSamples);
        for (int i = 0; i < numSamples; ++i)
            samples[i] *= last + static_cast<float> (i) * step;
    }

    float last;
};

} // namespace wrenamp
