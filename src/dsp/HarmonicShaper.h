#pragma once

#include <array>
#include <cstddef>

namespace wrenamp::compressor
{

/** Makes the third harmonic of a signal, at twice the sample rate so that less of it folds back. */
class HarmonicShaper
{
public:
    HarmonicShaper();

    void prepare (double sampleRate) noexcept;
    void reset() noexcept;

    /** Takes the next sample and returns the harmonic alone, 14.5 samples late. */
    [[nodiscard]] double process (double sample, double amount) noexcept;

private:
    static constexpr int numTaps = 31; // of a half-band filter, whose odd taps are 0 but for the centre
    static constexpr size_t numEvenTaps = 16;
    static constexpr size_t onSample = 7; // the sample beside the centre of the even taps

    [[nodiscard]] double shape (double sample, double amount) noexcept;

    std::array<float, numEvenTaps> evenTaps {};

    // Newest first. At twice the rate, values between two samples take turns with values on a sample.
    std::array<float, numEvenTaps> inputs {};
    std::array<float, numEvenTaps> shapedBetween {};
    std::array<float, numEvenTaps> shapedOn {};
    double envelope = 0.0;
    double releaseShare = 0.0;
};

} // namespace wrenamp::compressor
