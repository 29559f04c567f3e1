#pragma once

#include "analysis/Pitch.h"

#include <complex>
#include <vector>

namespace wrenamp::analysis
{

/** Spectra in double precision, for partials that differ by ten thousand to one. */
class HannTransform
{
public:
    static constexpr int largestSize = 8192;

    /** Windows the samples and transforms them, followed by silence up to `size`, a power of two. Returns the estimated
        number of operations. */
    double transform (const float* samples, int length, int size);

    std::vector<std::complex<double>> spectrum; // of the first half, and the one in the middle
    std::vector<double> magnitude;              // of the same bins
};

/** The spectrum at one frequency that need not be that of a bin. */
std::complex<double> hannBinAt (double hz, const float* samples, int length, double sampleRate);

/** The top of a peak in a spectrum, between the bins. */
struct SpectralPeak
{
    double bin, magnitude;
};

SpectralPeak interpolatePeak (const std::vector<double>& magnitude, int bin);

} // namespace wrenamp::analysis
