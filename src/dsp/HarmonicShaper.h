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
    static constexpr int numTaps = 31; // of a half-band filter; its odd taps are 0, except the one in the centre
    static constexpr size_t numEvenTaps = 16;
    static constexpr size_t onSample = 7; // the input sample next to the centre of the even taps

    [[nodiscard]] double shape (double sample, double amount) noexcept;

    std::array<float, numEvenTaps> evenTaps {};

    // Newest first. The oversampled signal alternates between interpolated values ("between") and input samples ("on").
    std::array<float, numEvenTaps> inputs {};
    std::array<float, numEvenTaps> shapedBetween {};
    std::array<float, numEvenTaps> shapedOn {};
    double envelope = 0.0;
    double releaseCoefficient = 0.0;
};

} // namespace wrenamp::compressor
