#include "dsp/HarmonicShaper.h"

#include "dsp/Smoothing.h"

#include <cmath>
#include <numbers>
#include <numeric>

namespace wrenamp::compressor
{

HarmonicShaper::HarmonicShaper()
{
    constexpr auto centre = numTaps / 2;
    auto sum = 0.0;
    std::array<double, numEvenTaps> design {};
    for (size_t tap = 0; tap < numEvenTaps; ++tap)
    {
        const auto position = 2.0 * static_cast<double> (tap);
        const auto angle = std::numbers::pi * (position - centre) / 2.0;
        const auto turn = 2.0 * std::numbers::pi * position / (numTaps - 1);
        const auto blackman = 0.42 - 0.5 * std::cos (turn) + 0.08 * std::cos (2.0 * turn);
        design[tap] = 0.5 * std::sin (angle) / angle * blackman;
        sum += design[tap];
    }

    for (size_t tap = 0; tap < numEvenTaps; ++tap)
        evenTaps[tap] = static_cast<float> (design[tap] * 0.5 / sum);
}

void HarmonicShaper::prepare (double sampleRate) noexcept
{
    // shape() runs twice per sample, so the envelope falls twice as fast as this time constant.
    releaseCoefficient = dsp::smoothingCoefficient (0.1, sampleRate);
    reset();
}

void HarmonicShaper::reset() noexcept
{
    inputs = {};
    shapedInterpolated = {};
    shapedInputs = {};
    envelope = 0.0;
}

double HarmonicShaper::process (double sample, double amount) noexcept
{
    const auto push = [] (auto& history, double newest)
    {
        std::shift_right (history.begin(), history.end(), 1);
        history.front() = static_cast<float> (newest);
    };
    const auto filtered = [this] (const std::array<float, numEvenTaps>& history)
    { return double { std::inner_product (history.begin(), history.end(), evenTaps.begin(), 0.0f) }; };

    push (inputs, sample);
    const auto interpolated = shape (2.0 * filtered (inputs), amount);
    const auto original = shape (inputs[centreIndex], amount);

    push (shapedInterpolated, interpolated);
    push (shapedInputs, original);
    // The second term is the centre tap of the half-band filter, the only odd tap that is not 0.
    return filtered (shapedInputs) + 0.5 * shapedInterpolated[centreIndex];
}

double HarmonicShaper::shape (double sample, double amount) noexcept
{
    const auto magnitude = std::abs (sample);
    envelope = magnitude > envelope ? magnitude : envelope + (magnitude - envelope) * releaseCoefficient;
    if (envelope <= 1e-9 || amount == 0.0)
        return 0.0;

    // A quarter of the Chebyshev polynomial T3, which turns a sine into its third harmonic.
    const auto v = sample / envelope;
    return -amount * envelope * (v * v * v - 0.75 * v);
}

} // namespace wrenamp::compressor
