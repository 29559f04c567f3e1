#pragma once

#include <array>
#include <cstddef>

namespace wrenamp::compressor
{

/** Generates the third harmonic of a signal, with 2x oversampling to reduce aliasing. */
class HarmonicShaper
{
public:
    HarmonicShaper();

    void prepare (double sampleRate) noexcept;
    void reset() noexcept;

    /** Returns the harmonic without the signal itself, delayed by 14.5 samples. */
    [[nodiscard]] double process (double sample, double amount) noexcept;

private:
    static constexpr int numTaps = 31; // of a half-band filter: its odd taps are 0, except the centre tap
    static constexpr size_t numEvenTaps = 16;
    static constexpr size_t centreIndex = 7; // the centre tap reads this sample of a history

    [[nodiscard]] double shape (double sample, double amount) noexcept;

    std::array<float, numEvenTaps> evenTaps {};

    // Histories, newest sample first. The oversampled signal alternates between input samples and interpolated ones.
    std::array<float, numEvenTaps> inputs {};
    std::array<float, numEvenTaps> shapedInterpolated {};
    std::array<float, numEvenTaps> shapedInputs {};
    double envelope = 0.0;
    double releaseCoefficient = 0.0;
};

} // namespace wrenamp::compressor
