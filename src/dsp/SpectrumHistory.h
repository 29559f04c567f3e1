#pragma once

#include "dsp/RealFft.h"

#include <algorithm>
#include <array>
#include <cstddef>

namespace wrenamp::dsp
{

/** Ring buffer with the spectra of the latest input blocks, for overlap-save convolution: each spectrum covers two
    blocks, the new one and the one before. Age 0 is the latest. In memory, each spectrum is followed by the next older
    one. */
struct SpectrumHistory
{
    RealFft fft;
    std::array<AlignedVector<float>, 2> spectra; // one row per channel
    int slots = 0, newest = 0;
    int filled = 0; // valid spectra, counted from the latest

    [[nodiscard]] bool prepare (int block, int numSlots, int numChannels)
    {
        slots = numSlots;
        newest = filled = 0;
        for (int c = 0; c < 2; ++c)
            spectra[static_cast<size_t> (c)].assign (
                c < numChannels ? static_cast<size_t> (slots) * static_cast<size_t> (2 * block) : 0, 0.0f);
        return fft.setSize (2 * block);
    }

    /** Makes room for the spectrum of the next block. */
    void advance() noexcept
    {
        newest = (newest == 0 ? slots : newest) - 1;
        filled = std::min (filled + 1, slots);
    }

    float* at (int channel, int age) noexcept
    {
        const auto slot = newest + age - (newest + age < slots ? 0 : slots);
        return spectra[static_cast<size_t> (channel)].data()
               + static_cast<size_t> (slot) * static_cast<size_t> (fft.getSize());
    }
};

} // namespace wrenamp::dsp
