#pragma once

#include <cstddef>
#include <vector>

namespace nam
{

/** Half of the spectrum of a real signal, its real and imaginary parts apart. The last value is the one at half the
    sample rate. */
struct Spectrum
{
    explicit Spectrum (int values = 0) : re (static_cast<std::size_t> (values)), im (re) {}

    std::vector<float> re, im;
};

/** Fourier transform of real blocks whose length is a power of two from 4 on. */
class RealTransform
{
public:
    explicit RealTransform (int size);

    /** The spectrum has size / 2 + 1 values. */
    void forward (const float* samples, Spectrum& spectrum);

    /** Undoes forward, scale included. */
    void inverse (const Spectrum& spectrum, float* samples);

private:
    void _transform();
    void _mixFour (std::ptrdiff_t first, std::ptrdiff_t part, std::ptrdiff_t run, int twiddle);

    int _half; // neighbouring samples are transformed as one complex value
    Spectrum _twiddles;
    Spectrum _values, _next;
};

} // namespace nam
