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

/** Mixes the clean signal into the captured one, below a crossover or over the whole band. The clean signal is first
    brought in line with each capture, in delay, phase and polarity, so that the two add up instead of cancelling.
*/
class CleanBlend
{
public:
    static constexpr int maxChannels = 2;
    static constexpr float fullBandHz = 20000.0f;

    /** Any thread. `share` is the part of the clean signal, 0 to 1. */
    void set (float share, float crossoverHz) noexcept;

    /** Call only while no audio runs. The blend starts out as it is set. */
    void prepare (double sampleRate, int maxBlockSize, int numChannels);

    // Audio thread, once for each chunk and in this order

    /** Takes the clean signal, which must be as late as the captures. Without permission the blend fades out. */
    void write (const float* const* clean, int numSamples, bool isAllowed) noexcept;

    bool isActive() const noexcept { return active; }

    struct Side
    {
        bool active = false;
        int model = 0;
        ModelMatch match;
        const wrenamp::dsp::FadingDelay* alignment = nullptr; // that its capture passes
    };

    /** Makes the clean signal that belongs to the mix of the two captures. */
    void matchTo (const std::array<Side, 2>& sides, const Morph& morph, int numSamples) noexcept;

    /** That signal, one buffer for each prepared channel. */
    const std::array<float*, maxChannels>& getClean() const noexcept { return clean; }

    void mixInto (float* const* captured, int numSamples) noexcept;

    // When a side or a channel starts afresh

    void forgetSide (int side) noexcept;
    void forgetChannel (int channel) noexcept;

private:
    struct Allpass
    {
        float lastIn = 0.0f, lastOut = 0.0f;

        void process (float* samples, int numSamples, Ramp coefficient) noexcept;
    };

    struct Channel
    {
        std::array<wrenamp::dsp::DelayHistory, 2> alignment; // for each side
        std::array<std::array<Allpass, 2>, 2> allpasses;     // the same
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
    void mixPiece (float* const* captured, int start, int numSamples, float target, float crossoverHz) noexcept;

    std::atomic<float> shareSetting { 0.0f };
    std::atomic<float> crossoverSetting { 150.0f };

    double rate = 48000.0;
    int channelCount = 0;
    int fadeLength = 1;
    int longestDelay = 0;
    std::int64_t mask = 0;
    std::int64_t position = 0; // in the rings, where the next chunk goes

    std::array<Channel, maxChannels> channels;
    std::array<SideState, 2> states;
    std::array<std::vector<float>, maxChannels + 1> buffers; // the last one is for side 1
    std::array<float*, maxChannels> clean {};

    bool active = false;
    bool fullBand = false;
    float share = 0.0f; // of this chunk
    wrenamp::dsp::SvfCoefficients lowPass, highPass;
    float cornerHz = 0.0f;
    float fade = 0.0f; // 0 is the captured signal alone
    float cleanGain = 0.0f;
    int phase = 0; // on the grid on which the filters move
};

} // namespace mossgate::rigplayer
