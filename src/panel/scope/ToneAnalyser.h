#pragma once

#include "panel/block/SpectrumFrames.h"

#include <array>

namespace wrenamp
{

/** A spectrum that is fine in the bass and quick in the treble: three transforms of the same frame, each used where it
    sees enough. */
class ToneAnalyser
{
public:
    static constexpr int order = 14;

    /** As SpectrumFrames does it. */
    bool poll (SpectrumTap&);

    /** Analyses the 2^order samples in `input`. */
    void ingest();

    /** A tick without a frame. */
    void idle();

    /** The levels for a picture of this width, lifted as SpectrumColumns are. */
    SpectrumColumns read (float width, double sampleRate) const;

    SpectrumTap::Frame input;

private:
    struct Resolution
    {
        explicit Resolution (int size);

        void analyse (const float* newest, bool isFirst);
        void fall (bool averagesToo);
        void sumUp();

        /** The power around a frequency. */
        double powerAt (const std::vector<double>& sums, double hz, double sampleRate) const;

        int size;
        double scale = 0.0;
        dsp::RealFft fft;
        std::vector<float> window, samples, transformed;
        std::vector<double> average, peak;         // powers by bin; those of a full sine add up to 1
        std::vector<double> averageSums, peakSums; // of all bins below
    };

    float levelDb (std::vector<double> Resolution::*sums, double hz, double sampleRate) const;

    std::array<Resolution, 3> resolutions { Resolution (1 << 14), Resolution (1 << 12), Resolution (1 << 10) };
    bool hasData = false;
    bool visible = false;
    int idleTicks = 0;
};

} // namespace wrenamp
