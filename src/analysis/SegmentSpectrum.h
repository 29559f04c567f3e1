#pragma once

#include "analysis/HannTransform.h"

#include <vector>

namespace wrenamp::analysis
{

/** Spectrum, noise level and peaks of the segment of sound in which strings are measured. */
class SegmentSpectrum
{
public:
    static constexpr int longestSegment = HannTransform::largestSize / 2;

    struct Peak
    {
        double freqHz, amplitude;
    };

    /** Returns false, without a spectrum, when the RMS of the samples is below `floorAmplitude`. */
    bool analyse (const float* samples, int length, double sampleRate, double floorAmplitude, double bandTopHz);

    double seconds() const noexcept { return segmentLength / rate; }
    double toOmega (double hz) const noexcept { return twoPi * hz / rate; }
    double toHz (double omega) const noexcept { return omega * rate / twoPi; }

    int segmentLength = 0;
    int fftSize = 0;
    double rate = 0.0;
    double binStep = 0.0; // bin width without zero-padding, in radians per sample

    HannTransform hann;
    double noisePower = 0.0; // per bin
    double noiseAmplitude = 0.0;
    double noiseVariance = 0.0; // per bin, to weight the residual of a fit

    std::vector<Peak> peaks;    // lowest first
    double peakThreshold = 0.0; // minimum amplitude of a string's fundamental

    double workDone = 0.0; // estimated operations so far

private:
    void estimateNoise (double bandTopHz);
    void findPeaks (double bandTopHz);
    void dropSideLobes();
    int binAt (double hz) const noexcept;

    std::vector<double> powers; // scratch buffer of estimateNoise()
};

} // namespace wrenamp::analysis
