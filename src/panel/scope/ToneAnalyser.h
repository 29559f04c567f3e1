#pragma once

#include "panel/block/SpectrumFrames.h"

#include <array>

namespace wrenamp
{

/** A spectrum with high frequency resolution in the bass and fast response in the treble. It combines FFTs of three
    sizes, each used where its resolution is sufficient. */
class ToneAnalyser
{
public:
    static constexpr int order = 14;

    /** Works like SpectrumFrames::poll(). */
    bool poll (SpectrumTap&);

    /** Analyses the 2^order samples in `input`. */
    void analyse();

    /** Lowers the levels. Call for each tick without a new frame. */
    void idle();

    /** Returns the levels for a picture of this width, tilted as described at SpectrumColumns. */
    SpectrumColumns read (float width, double sampleRate) const;

    SpectrumTap::Frame input;

private:
    struct Resolution
    {
        explicit Resolution (int size);

        void analyse (const float* newest, bool isFirst);
        /** Lowers the peaks by one tick, and with `includeAverages` also halves the averages. */
        void decay (bool includeAverages);
        void updateSums();

        /** Returns the power in a narrow band around a frequency. */
        double powerAt (const std::vector<double>& sums, double hz, double sampleRate) const;

        int size;
        double scale = 0.0;
        dsp::RealFft fft;
        std::vector<float> window, samples, transformed;
        std::vector<double> average, peak;         // power per FFT bin; the bins of a full-scale sine add up to 1
        std::vector<double> averageSums, peakSums; // running sums over the bins
    };

    float levelDb (std::vector<double> Resolution::*sums, double hz, double sampleRate) const;

    std::array<Resolution, 3> resolutions { Resolution (1 << 14), Resolution (1 << 12), Resolution (1 << 10) };
    bool hasData = false;
    bool visible = false;
    int idleTicks = 0;
};

} // namespace wrenamp
