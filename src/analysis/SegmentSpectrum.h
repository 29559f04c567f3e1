#pragma once

#include "analysis/HannTransform.h"

#include <vector>

namespace wrenamp::analysis
{

/** The spectrum of the stretch of sound in which strings are looked for. */
class SegmentSpectrum
{
public:
    static constexpr int longestSegment = HannTransform::largestSize / 2;

    struct Peak
    {
        double freqHz, amplitude;
    };

    /** False, and no spectrum, when the sound is quieter than `floorAmplitude` (RMS). */
    bool analyse (const float* samples, int length, double sampleRate, double floorAmplitude, double bandTopHz);

    double seconds() const noexcept { return segmentLength / rate; }
    double toOmega (double hz) const noexcept { return fullTurn * hz / rate; }
    double toHz (double omega) const noexcept { return omega * rate / fullTurn; }

    int segmentLength = 0;
    int fftSize = 0;
    double rate = 0.0;
    double binStep = 0.0; // one bin of the sound without its silence, in radians per sample

    HannTransform hann;
    double noisePower = 0.0; // per bin
    double noiseAmplitude = 0.0;
    double noiseVariance = 0.0; // how much the bins may deviate from a model

    std::vector<Peak> peaks;    // lowest first
    double peakThreshold = 0.0; // a string's fundamental is at least this strong

    double workDone = 0.0; // estimated operations, ever

private:
    void estimateNoise (double bandTopHz);
    void findPeaks (double bandTopHz);
    void dropSideLobes();
    int binAt (double hz) const noexcept;

    std::vector<double> powers; // to sort
};

} // namespace wrenamp::analysis
