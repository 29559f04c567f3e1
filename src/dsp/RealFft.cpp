#include "dsp/RealFft.h"

#include <algorithm>
#include <bit>
#include <fftw3.h>
#include <mutex>

namespace wrenamp::dsp
{

namespace
{
// Making and destroying plans is the one thing the transform library does not allow from two threads at once.
std::mutex& planMutex()
{
    static std::mutex mutex;
    return mutex;
}
} // namespace

bool RealFft::setSize (int newSize)
{
    release();
    if (newSize < 32 || newSize > (1 << 26) || ! std::has_single_bit (static_cast<unsigned int> (newSize)))
        return false;

    samples.assign (static_cast<size_t> (newSize), 0.0f);
    bins.assign (static_cast<size_t> (newSize) + 2, 0.0f);
    auto* const complexBins = reinterpret_cast<fftwf_complex*> (bins.data());
    {
        const std::lock_guard lock (planMutex());
        forwardPlan = fftwf_plan_dft_r2c_1d (newSize, samples.data(), complexBins, FFTW_ESTIMATE);
        inversePlan = fftwf_plan_dft_c2r_1d (newSize, complexBins, samples.data(), FFTW_ESTIMATE);
    }
    if (forwardPlan == nullptr || inversePlan == nullptr)
    {
        release();
        return false;
    }
    size = newSize;
    return true;
}

void RealFft::release()
{
    {
        const std::lock_guard lock (planMutex());
        if (forwardPlan != nullptr)
            fftwf_destroy_plan (forwardPlan);
        if (inversePlan != nullptr)
            fftwf_destroy_plan (inversePlan);
    }
    forwardPlan = inversePlan = nullptr;
    samples = {};
    bins = {};
    size = 0;
}

// A spectrum is all real parts, then all imaginary parts. Bin 0 has no imaginary part, so the last bin, which has none
// either, takes its place.
void RealFft::forward (const float* input, float* spectrum) noexcept
{
    if (size == 0)
        return;

    std::copy_n (input, size, samples.data());
    fftwf_execute (forwardPlan);

    const auto half = size / 2;
    const auto* const source = bins.data();
    for (int i = 0; i < half; ++i)
    {
        spectrum[i] = source[2 * i];
        spectrum[half + i] = source[2 * i + 1];
    }
    spectrum[half] = source[size];
}

void RealFft::inverse (const float* spectrum, float* output) noexcept
{
    if (size == 0)
        return;

    const auto half = size / 2;
    const auto scale = 1.0f / static_cast<float> (size);
    auto* const target = bins.data();
    for (int i = 0; i < half; ++i)
    {
        target[2 * i] = spectrum[i] * scale;
        target[2 * i + 1] = spectrum[half + i] * scale;
    }
    target[1] = 0.0f;
    target[size] = spectrum[half] * scale;
    target[size + 1] = 0.0f;

    fftwf_execute (inversePlan);
    std::copy_n (samples.data(), size, output);
}

void RealFft::convolveAccumulate (const float* a, const float* b, float* accumulator) const noexcept
{
    if (size == 0)
        return;

    const auto half = size / 2;
    const auto first = accumulator[0] + a[0] * b[0];
    const auto last = accumulator[half] + a[half] * b[half];
    for (int i = 0; i < half; ++i)
    {
        const auto real = a[i] * b[i] - a[half + i] * b[half + i];
        const auto imaginary = a[i] * b[half + i] + a[half + i] * b[i];
        accumulator[i] += real;
        accumulator[half + i] += imaginary;
    }
    accumulator[0] = first;
    accumulator[half] = last;
}

std::complex<float> RealFft::bin (const float* spectrum, int index) const noexcept
{
    const auto half = size / 2;
    if (index == 0 || index == half)
        return spectrum[index];
    return { spectrum[index], spectrum[half + index] };
}

} // namespace wrenamp::dsp
