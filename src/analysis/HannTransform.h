#pragma once

#include "analysis/Pitch.h"

#include <complex>
#include <vector>

namespace wrenamp::analysis
{

/** FFT with a Hann window, in double precision: the amplitudes of partials can differ by a factor of 10,000. */
class HannTransform
{
public:
    static constexpr int largestSize = 8192;

    /** Applies the window, pads the samples with zeros to `size`, a power of two, and transforms them. Returns the
        estimated number of operations. */
    double transform (const float* samples, int length, int size);

    std::vector<std::complex<double>> spectrum; // bins from DC to Nyquist
    std::vector<double> magnitude;              // of the same bins
};

/** Returns the windowed spectrum at a single frequency, which may lie between two FFT bins. */
std::complex<double> hannBinAt (double hz, const float* samples, int length, double sampleRate);

/** A spectral peak, interpolated between the FFT bins. */
struct SpectralPeak
{
    double bin, magnitude;
};

SpectralPeak interpolatePeak (const std::vector<double>& magnitude, int bin);

} // namespace wrenamp::analysis
