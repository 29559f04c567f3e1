#pragma once

#include "dsp/Biquad.h"
#include "dsp/Smoothing.h"

#include <array>
#include <atomic>

namespace mossgate::rigplayer
{

/** An equaliser that runs the filter sections of a device's tone controls, either before or after the captures. The
    message thread publishes the coefficients. The audio thread interpolates from one set to the next over the decay
    time of the filters. */
class BandEqualiser
{
public:
    static constexpr int maxBands = 24;

    /** Unused bands keep the default coefficients, which pass the signal unchanged. */
    using BandSet = std::array<wrenamp::dsp::BiquadCoefficients, maxBands>;

    /** Message thread. Replaces a published set that the audio thread has not taken over yet. */
    void publish (const BandSet& set);

    /** Call only while `process` is not running. Applies the newest set at once and clears the filter states. */
    void prepare (double sampleRate, int numChannels) noexcept;

    /** Processes the channels in place. `pace` says how a newly published set is applied. */
    void process (float* const* channels, int numSamples, wrenamp::dsp::Pace pace) noexcept;

private:
    static constexpr int maxChannels = 2;

    struct Record
    {
        BandSet bands;
        std::atomic<bool> pending { false }; // published and not yet completely read
    };

    struct Band
    {
        wrenamp::dsp::BiquadCoefficients from, to;
        int position = 0; // in the interpolation, in samples
        int length = 0;
        std::array<wrenamp::dsp::BiquadState<float>, maxChannels> states;

        /** Returns the coefficients at the present position of the interpolation. */
        wrenamp::dsp::BiquadCoefficients currentCoefficients() const noexcept
        {
            return position < length
                       ? wrenamp::dsp::BiquadCoefficients::between (from, to, static_cast<double> (position) / length)
                       : to;
        }

        /** Returns whether the band passes the signal unchanged, so that it need not run. */
        bool isFlat() const noexcept { return position >= length && to == wrenamp::dsp::BiquadCoefficients(); }
    };

    void applyNewest() noexcept;
    void processBand (Band& band, float* const* channels, int numSamples) noexcept;
    int glideLength (const wrenamp::dsp::BiquadCoefficients& a,
                     const wrenamp::dsp::BiquadCoefficients& b) const noexcept;

    std::array<Record, 4> records;
    std::atomic<int> newest { -1 }; // index of the record to read next, -1 for none

    double rate = 48000.0;
    int channelCount = 0;
    std::array<Band, maxBands> bands;
    bool isBypassed = false; // all bands pass the signal unchanged
};

} // namespace mossgate::rigplayer
