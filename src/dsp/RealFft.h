#pragma once

#include "dsp/AlignedVector.h"

#include <complex>

struct fftwf_plan_s;

namespace wrenamp::dsp
{

/** Transforms real blocks of one power-of-two length and multiplies their spectra.

    A spectrum holds as many floats as the block has samples. Its layout belongs to this class: read it with `bin`.
    Only `setSize` and `release` allocate; everything else may run on the audio thread. One object serves one thread
    at a time.
*/
class RealFft
{
public:
    RealFft() = default;
    ~RealFft() { release(); }
    RealFft (const RealFft&) = delete;
    RealFft& operator= (const RealFft&) = delete;

    /** Takes powers of two from 32 to 2^26. On any other length the object is left without a transform. */
    [[nodiscard]] bool setSize (int newSize);
    void release();
    int getSize() const noexcept { return size; }

    void forward (const float* input, float* spectrum) noexcept;

    /** Undoes `forward`, scale included. */
    void inverse (const float* spectrum, float* output) noexcept;

    /** Adds the product of two spectra, which is the circular convolution of their blocks. With `numPairs` it goes on
       to the spectra that follow each of them. */
    void convolveAccumulate (const float* a, const float* b, float* accumulator, int numPairs = 1) const noexcept;

    /** The value at bin 0 to size / 2. */
    std::complex<float> bin (const float* spectrum, int index) const noexcept;

private:
    int size = 0;
    fftwf_plan_s* forwardPlan = nullptr;
    fftwf_plan_s* inversePlan = nullptr;
    AlignedVector<float> samples, pairs; // both sides of the library's transform
    AlignedVector<float> cosines, sines; // of the half circle
};

} // namespace wrenamp::dsp
