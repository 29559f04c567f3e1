#pragma once

#include "dsp/AlignedVector.h"

#include <complex>

struct fftwf_plan_s;

namespace wrenamp::dsp
{

/** FFT for real blocks of a fixed power-of-two length, with the multiplication of spectra for fast convolution.

    A spectrum holds as many floats as the block has samples. Its layout is private to this class: read it with `bin`.
    Only `setSize` and `release` allocate; everything else may run on the audio thread. Not thread-safe.
*/
class RealFft
{
public:
    RealFft() = default;
    ~RealFft() { release(); }
    RealFft (const RealFft&) = delete;
    RealFft& operator= (const RealFft&) = delete;

    /** Takes powers of two from 32 to 2^26. Returns false for any other length; all transforms then do nothing. */
    [[nodiscard]] bool setSize (int newSize);
    void release();
    int getSize() const noexcept { return size; }

    void forward (const float* input, float* spectrum) noexcept;

    /** Inverse of `forward`, including the scale. */
    void inverse (const float* spectrum, float* output) noexcept;

    /** Adds the product of two spectra, which is the circular convolution of their blocks. `a` and `b` may each point
        to `numPairs` consecutive spectra; the products of all pairs are added. */
    void convolveAccumulate (const float* a, const float* b, float* accumulator, int numPairs = 1) const noexcept;

    /** Returns the value of bin 0 to size / 2. */
    std::complex<float> bin (const float* spectrum, int index) const noexcept;

private:
    int size = 0;
    fftwf_plan_s* forwardPlan = nullptr;
    fftwf_plan_s* inversePlan = nullptr;
    AlignedVector<float> samples, complexBins; // time and frequency buffers of the FFTW plans
    AlignedVector<float> cosines, sines; // of angles from 0 to pi
};

} // namespace wrenamp::dsp
