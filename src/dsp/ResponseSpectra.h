#pragma once

#include "dsp/RealFft.h"

#include <algorithm>
#include <cstddef>

namespace wrenamp::dsp
{

/** The spectra of an impulse response for partitioned convolution. The response is cut into parts of one block, and
    each part is zero-padded to two blocks and transformed. */
struct ResponseSpectra
{
    /** Returns the number of parts that a response of `length` taps has from tap `start` on. */
    static int countParts (int length, int start, int block) noexcept
    {
        return length <= start ? 0 : (length - start + block - 1) / block;
    }

    /** Transforms the taps from `start` on, at most `maxParts` parts. The size of `fft` is two blocks. */
    void load (const float* response, int length, int start, int maxParts, RealFft& fft)
    {
        const auto size = fft.getSize(), block = size / 2;
        numParts = std::min (countParts (length, start, block), maxParts);
        spectra.assign (static_cast<size_t> (numParts) * static_cast<size_t> (size), 0.0f);
        spectrumSize = static_cast<size_t> (size);

        AlignedVector<float> padded (spectrumSize);
        for (int part = 0; part < numParts; ++part)
        {
            const auto from = start + part * block;
            const auto end = std::copy_n (response + from, std::min (length - from, block), padded.begin());
            std::fill (end, padded.end(), 0.0f);
            fft.forward (padded.data(), spectra.data() + static_cast<size_t> (part) * spectrumSize);
        }
    }

    /** Returns the spectrum of a part. In memory, the spectra of the later parts follow. */
    const float* at (int part) const noexcept { return spectra.data() + static_cast<size_t> (part) * spectrumSize; }

    int numParts = 0;

private:
    AlignedVector<float> spectra;
    size_t spectrumSize = 0;
};

} // namespace wrenamp::dsp
