#pragma once

#include "dsp/Biquad.h"
#include "dsp/Smoothing.h"

#include <array>
#include <atomic>

namespace mossgate::rigplayer
{

/** The sections of a device's tone controls, on one side of its captures. They come from the message thread; the sound
    glides to each new set for as long as its filters ring.
*/
class BandEqualiser
{
public:
    static constexpr int maxBands = 24;

    /** Bands that are not in use pass everything. */
    using BandSet = std::array<wrenamp::dsp::BiquadCoefficients, maxBands>;

    /** Message thread. Only the newest set is ever heard. */
    void publish (const BandSet& set);

    /** Call only while `process` is not running. Takes the newest set at once and forgets the signal. */
    void prepare (double sampleRate, int numChannels) noexcept;

    /** Follows the published set at this pace. */
    void process (float* const* channels, int numSamples, wrenamp::dsp::Pace pace) noexcept;

private:
    static constexpr int maxChannels = 2;

    struct Record
    {
        BandSet bands;
        std::atomic<bool> pending { false }; // still to be read
    };

    struct Band
    {
        wrenamp::dsp::BiquadCoefficients from, to;
        int position = 0; // of the glide
        int length = 0;
        std::array<wrenamp::dsp::BiquadState<float>, maxChannels> states;

        /** Where the glide has come to. */
        wrenamp::dsp::BiquadCoefficients now() const noexcept
        {
            return position < length
                       ? wrenamp::dsp::BiquadCoefficients::between (from, to, static_cast<double> (position) / length)
                       : to;
        }

        bool isSilent() const noexcept { return position >= length && to == wrenamp::dsp::BiquadCoefficients(); }
    };

    void takeNewest() noexcept;
    void processBand (Band& band, float* const* channels, int numSamples) noexcept;
    int glideLength (const wrenamp::dsp::BiquadCoefficients& a,
                     const wrenamp::dsp::BiquadCoefficients& b) const noexcept;

    std::array<Record, 4> records;
    std::atomic<int> newest { -1 }; // the record to read next

    double rate = 48000.0;
    int channelCount = 0;
    std::array<Band, maxBands> bands;
    bool isResting = false; // no band is in use
};

} // namespace mossgate::rigplayer
