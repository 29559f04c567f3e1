#pragma once

#include "dsp/Smoothing.h"
#include "dsp/StateVariableFilter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace wrenamp::dsp
{

/** Runs the delay or the reverb in a bass edition, where the player can add the effect to the chain and remove it.
    Fades the effect in and out accordingly. Removes the lows from the wet signal, because they would blur the notes. */
class EffectSlot
{
public:
    /** Blocks longer than `usualBlockLength` are processed in parts. */
    void prepare (double sampleRate, int usualBlockLength)
    {
        for (auto& channel : dry)
            channel.resize (static_cast<size_t> (std::max (usualBlockLength, 1)));
        const auto cornerHz = std::min (300.0, 0.45 * sampleRate);
        lowCut = SvfCoefficients::highPass (std::tan (std::numbers::pi * cornerHz / sampleRate), 1.0 / 0.7071);
        states = {};
        fadeStep = static_cast<float> (stepPerSample (0.015, sampleRate));
        fade = 0.0f;
        active = false;
    }

    /** Works in place on the first two channels at most. `present`: the effect is in the chain. */
    template <typename Effect, typename Settings>
    void process (Effect& effect,
                  Settings settings,
                  bool present,
                  float* const* channels,
                  int numChannels,
                  int numSamples) noexcept
    {
        if (! present && fade <= 0.0f)
        {
            if (active)
                effect.reset();
            states = {};
            active = false;
            return;
        }

        // The effect runs disabled in its first block. When it is enabled in the second one, it fades its input in.
        settings.enabled = settings.enabled && present && active;
        active = true;

        const auto longest = static_cast<int> (dry[0].size());
        for (int start = 0; start < numSamples; start += longest)
        {
            const auto length = std::min (longest, numSamples - start);
            std::array<float*, 2> part {};
            const auto numUsed = static_cast<size_t> (std::clamp (numChannels, 0, 2));
            for (size_t channel = 0; channel < numUsed; ++channel)
            {
                part[channel] = channels[channel] + start;
                std::copy_n (part[channel], length, dry[channel].begin());
            }
            effect.process (part.data(), static_cast<int> (numUsed), length, settings);
            add (part.data(), numUsed, length, present);
        }
    }

private:
    void add (float* const* channels, size_t numChannels, int numSamples, bool present) noexcept
    {
        for (int i = 0; i < numSamples; ++i)
        {
            fade = moveTowards (fade, present ? 1.0f : 0.0f, fadeStep);
            for (size_t channel = 0; channel < numChannels; ++channel)
            {
                const auto original = dry[channel][static_cast<size_t> (i)];
                const auto added = states[channel].process (lowCut, channels[channel][i] - original);
                channels[channel][i] = original + fade * static_cast<float> (added);
            }
        }
        for (auto& state : states)
            state.tidy();
    }

    std::array<std::vector<float>, 2> dry { std::vector<float> (1), std::vector<float> (1) };
    SvfCoefficients lowCut;
    std::array<SvfState<float>, 2> states;
    float fade = 0.0f; // 0: out of the chain, 1: in it
    float fadeStep = 1.0f;
    bool active = false;
};

} // namespace wrenamp::dsp
