#pragma once

#include "capture/ModelTable.h"
#include "capture/Ramps.h"
#include "dsp/FadingDelay.h"
#include "dsp/StateVariableFilter.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

namespace mossgate::rigplayer
{

/** Mixes the clean signal with the output of the captures, below a crossover frequency or over the whole band. The
    clean signal is first aligned with each capture in delay, phase and polarity, so that the two do not cancel. */
class CleanBlend
{
public:
    static constexpr int maxChannels = 2;
    static constexpr float fullBandHz = 20000.0f;

    /** Thread-safe. `weight` is that of the clean signal, 0 to 1. */
    void set (float weight, float crossoverHz) noexcept;

    /** Call only while audio is stopped. Applies the present settings without a fade. */
    void prepare (double sampleRate, int maxBlockSize, int numChannels);

    // Audio thread: call once for each chunk, in this order

    /** Takes the clean signal, already delayed by the latency of the captures. The blend fades out while `isAllowed` is
        false. */
    void write (const float* const* clean, int numSamples, bool isAllowed) noexcept;

    bool isActive() const noexcept { return active; }

    struct Side
    {
        bool active = false;
        int model = 0;
        ModelMatch match;
        const wrenamp::dsp::FadingDelay* alignment = nullptr; // alignment delay of the side's capture
    };

    /** Aligns the clean signal with the capture of each side and mixes the two results like the captures. */
    void matchTo (const std::array<Side, 2>& sides, const Morph& morph, int numSamples) noexcept;

    /** Returns the result of `matchTo`, one buffer for each prepared channel. */
    const std::array<float*, maxChannels>& getClean() const noexcept { return clean; }

    void mixInto (float* const* captured, int numSamples) noexcept;

    // Clear the history of a side or channel when it restarts

    void clearSide (int side) noexcept;
    void clearChannel (int channel) noexcept;

private:
    struct Allpass
    {
        float lastIn = 0.0f, lastOut = 0.0f;

        void process (float* samples, int numSamples, Ramp coefficient) noexcept;
    };

    struct Channel
    {
        std::array<wrenamp::dsp::DelayHistory, 2> alignment; // for each side
        std::array<std::array<Allpass, 2>, 2> allpasses;     // for each side, two in series
        std::array<wrenamp::dsp::SvfState<float>, 2> low, high;
        std::vector<float> ring;
    };

    struct SideState
    {
        int model = -1;
        wrenamp::dsp::FadingDelay delay;
        std::array<float, 2> allpass { 1.0f, 1.0f };
        float sign = 1.0f;
    };

    void clear() noexcept;
    void design (float hz) noexcept;
    void mixChunk (float* const* captured, int start, int numSamples, float target, float crossoverHz) noexcept;

    std::atomic<float> weightSetting { 0.0f };
    std::atomic<float> crossoverSetting { 150.0f };

    double rate = 48000.0;
    int channelCount = 0;
    int fadeLength = 1;
    int longestDelay = 0;
    std::int64_t mask = 0;
    std::int64_t position = 0; // write position in the ring buffers

    std::array<Channel, maxChannels> channels;
    std::array<SideState, 2> sideStates;
    std::array<std::vector<float>, maxChannels + 1> buffers; // the last one is used for side 1
    std::array<float*, maxChannels> clean {};

    bool active = false;
    bool fullBand = false;
    float weight = 0.0f; // of this chunk
    wrenamp::dsp::SvfCoefficients lowPass, highPass;
    float cornerHz = 0.0f;
    float fade = 0.0f; // of the whole blend; at 0 the captured signal passes unchanged
    float cleanGain = 0.0f;
    int samplesSinceUpdate = 0; // of the crossover filters
};

} // namespace mossgate::rigplayer
