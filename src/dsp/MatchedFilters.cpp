#include "dsp/MatchedFilters.h"

#include <algorithm>
#include <numbers>

namespace wrenamp::dsp
{

// The designs compare power responses (squared gains). The power response of a polynomial c0 + c1 / z + c2 / z^2 is
//     (c0 + c1 + c2)^2 (1 - s) + (c0 - c1 + c2)^2 s - 16 c0 c2 s (1 - s)
// with s = sin^2 (omega / 2), which rises from 0 at 0 Hz to 1 at the Nyquist frequency.

namespace
{
constexpr auto pi = std::numbers::pi;
constexpr auto lowestHz = 10.0, highestFraction = 0.49; // of the sample rate

constexpr double square (double x) noexcept
{
    return x * x;
}
double rootOrZero (double x) noexcept
{
    return std::sqrt (std::max (x, 0.0));
}

/** Denominator of the digital filter. The poles s of the analogue model are mapped to e^(s / sampleRate) (impulse
    invariance), which keeps their decay and frequency. */
struct Poles
{
    double a1, a2;

    Poles (double omega, double q) noexcept
    {
        const auto damping = 1.0 / (2.0 * q);
        const auto swing = damping <= 1.0 ? std::cos (std::sqrt (1.0 - square (damping)) * omega)
                                          : std::cosh (std::sqrt (square (damping) - 1.0) * omega);
        a1 = -2.0 * std::exp (-damping * omega) * swing;
        a2 = std::exp (-2.0 * damping * omega);
    }
};

BiquadCoefficients secondOrderCut (bool highPass, double omega, double q) noexcept
{
    const Poles poles (omega, q);
    const auto s = square (std::sin (omega / 2.0));
    const auto atZero = 1.0 + poles.a1 + poles.a2;
    const auto a0 = square (atZero), a1 = square (1.0 - poles.a1 + poles.a2), a2 = -4.0 * poles.a2;
    const auto atCorner = a0 * (1.0 - s) + a1 * s + a2 * 4.0 * (1.0 - s) * s;

    // The numerator sets the gain at the corner to `q`, as in the analogue model. The low-pass also has a gain of 1 at
    // 0 Hz.
    if (highPass)
    {
        const auto b = rootOrZero (atCorner) * q / (4.0 * s);
        return { b, -2.0 * b, b, poles.a1, poles.a2 };
    }
    const auto b = (rootOrZero ((atCorner * square (q) - a0 * (1.0 - s)) / s) + atZero) / 2.0;
    return { b, atZero - b, 0.0, poles.a1, poles.a2 };
}

BiquadCoefficients firstOrderCut (bool highPass, double cornerHz, double sampleRate) noexcept
{
    if (highPass)
    {
        const auto k = std::tan (pi * cornerHz / sampleRate);
        return { 1.0 / (1.0 + k), -1.0 / (1.0 + k), 0.0, (k - 1.0) / (k + 1.0), 0.0 };
    }

    // The numerator sets the gain at the Nyquist frequency to that of the analogue model. The pole sets the gain at the
    // corner to -3 dB.
    const auto cosine = std::cos (2.0 * pi * cornerHz / sampleRate);
    const auto nyquistGain = 1.0 / std::sqrt (square (sampleRate / 2.0 / cornerHz) + 1.0);
    const auto w = square (nyquistGain) / 2.0, c0 = (cosine + 1.0) / 2.0;
    const auto e = 2.0 * (w * (1.0 - cosine) - c0) + cosine;
    const auto c = c0 + w * (1.0 - cosine) - 0.5;
    const auto d = rootOrZero (square (e) - 4.0 * square (c)) - e;
    const auto pole = d > 1e-12 ? 2.0 * c / d : 0.0;
    return { ((1.0 - pole) + (1.0 + pole) * nyquistGain) / 2.0,
             ((1.0 - pole) - (1.0 + pole) * nyquistGain) / 2.0,
             0.0,
             -pole,
             0.0 };
}

/** The polynomial c0 + c1 / z + c2 / z^2 with the power response (1 - s) (1 + middle s) + last s^2. */
struct UnitPolynomial
{
    double product; // -4 c0 c2
    double c0, c1;

    UnitPolynomial (double middle, double last) noexcept : product ((middle - last) / 4.0)
    {
        const auto outer = (1.0 + rootOrZero (last)) / 2.0; // c0 + c2, from the responses at 0 Hz and at Nyquist
        c0 = (outer + rootOrZero (square (outer) + product)) / 2.0;
        c1 = 1.0 - outer;
    }
};
} // namespace

CutSections designCut (bool highPass, int slope, double cornerHz, double sampleRate) noexcept
{
    CutSections cut;
    if (! std::isfinite (cornerHz))
        return cut;

    const auto corner = cornerHz < lowestHz ? lowestHz : std::min (cornerHz, highestFraction * sampleRate);
    const auto add = [&] (double q)
    { cut.sections[static_cast<size_t> (cut.count++)] = secondOrderCut (highPass, 2.0 * pi * corner / sampleRate, q); };
    if (slope == 6 || slope == 18)
        cut.sections[static_cast<size_t> (cut.count++)] = firstOrderCut (highPass, corner, sampleRate);

    // The Q of each second-order section of a Butterworth filter.
    switch (slope)
    {
    case 6:
        break;
    case 18:
        add (1.0);
        break;
    case 24:
        for (const auto q : { 0.5411961, 1.30656296 })
            add (q);
        break;
    case 48:
        for (const auto q : { 0.50979558, 0.60134489, 0.89997622, 2.56291545 })
            add (q);
        break;
    default:
        add (0.70710678);
    }
    return cut;
}

int cutSlope (float choice) noexcept
{
    constexpr int slopes[] = { 6, 12, 18, 24, 48 };
    return slopes[static_cast<int> (std::fmin (std::fmax (std::nearbyint (choice), 0.0f), 4.0f))];
}

BiquadCoefficients designPeak (double centreHz, double sampleRate, double q, double gain) noexcept
{
    if (gain > 0.0 && gain < 1.0)
    {
        const auto boost = designPeak (centreHz, sampleRate, q, 1.0 / gain);
        return { 1.0 / boost.b0, boost.a1 / boost.b0, boost.a2 / boost.b0, boost.b1 / boost.b0, boost.b2 / boost.b0 };
    }

    const auto omega = 2.0 * pi * std::clamp (centreHz, lowestHz, highestFraction * sampleRate) / sampleRate;
    const Poles poles (omega, q);
    const auto s = square (std::sin (omega / 2.0)), c = 1.0 - s, power = square (gain);
    const auto a0 = square (1.0 + poles.a1 + poles.a2), a1 = square (1.0 - poles.a1 + poles.a2), a2 = -4.0 * poles.a2;

    // The numerator matches the analogue model at the centre frequency, in gain and slope, and at 0 Hz.
    const auto slopeAtCentre = power * (4.0 * (c - s) * a2 + a1 - a0);
    const auto b2 = ((4.0 * c * s * a2 + a0 * c + a1 * s) * power - slopeAtCentre * s - a0) / (4.0 * square (s));
    const auto b1 = std::max (4.0 * (s - c) * b2 + slopeAtCentre + a0, 0.0);
    const auto w = (std::sqrt (a0) + std::sqrt (b1)) / 2.0;
    const auto first = (w + rootOrZero (square (w) + b2)) / 2.0;
    return {
        first, (std::sqrt (a0) - std::sqrt (b1)) / 2.0, first == 0.0 ? 0.0 : -b2 / (4.0 * first), poles.a1, poles.a2
    };
}

/** In the power response of the analogue model, the numerator and the denominator differ only in their last term. The
    digital filter has the same form, with s as at the top of this file:
        numerator   = (1 - s) (1 + middle s) + last s^2 nyquistPower
        denominator = (1 - s) (1 + middle s) + last s^2
    The filter has the power 1 at 0 Hz and `nyquistPower` at the Nyquist frequency. It also has to match the power of
    the analogue model at two frequencies in between. Each gives a linear equation for `middle` and `last`:
        (power - 1) (1 - s) (1 + middle s) = (nyquistPower - power) s^2 last */
BiquadCoefficients designShelf (bool high, double cornerHz, double sampleRate, double gain) noexcept
{
    // A low shelf is a high shelf with the reciprocal gain, scaled to end at 1. A gain of 1 would lead to 0 / 0.
    const auto highGain = std::abs (1.0 - gain) < 1e-6 ? 1.00001 : (high ? gain : 1.0 / gain);
    const auto scale = high ? 1.0 : 1.0 / highGain;

    // Frequencies are relative to the Nyquist frequency.
    const auto corner = 2.0 * std::clamp (cornerHz, lowestHz, highestFraction * sampleRate) / sampleRate;
    const auto analoguePower = [highGain, corner4 = square (square (corner))] (double frequency)
    {
        const auto frequency4 = square (square (frequency));
        return (highGain * frequency4 + corner4) / (frequency4 / highGain + corner4);
    };
    const auto nyquistPower = analoguePower (1.0);

    // The two frequencies to match. Their constants are empirical: with them, the whole response stays within 0.5 dB of
    // the analogue model, for all corner frequencies and gains of up to 15 dB.
    const auto lower = corner / std::sqrt (3.806 * square (corner) + 0.947);
    const auto upper = corner / std::sqrt (1.543 * square (corner) + 0.16);
    const auto lowerS = square (std::sin (lower * pi / 2.0)), upperS = square (std::sin (upper * pi / 2.0));
    const auto lowerPower = analoguePower (lower), upperPower = analoguePower (upper);

    // Solve the two equations, each written as: left (1 + middle s) = right last
    const auto lowerLeft = (1.0 - lowerS) * (lowerPower - 1.0);
    const auto lowerRight = (nyquistPower - lowerPower) * square (lowerS);
    const auto upperLeft = (1.0 - upperS) * (upperPower - 1.0);
    const auto upperRight = (nyquistPower - upperPower) * square (upperS);
    const auto upperLeftS = upperS * (upperPower - 1.0) * (1.0 - upperS);
    const auto middle =
        (upperLeft * lowerRight - upperRight * lowerLeft) / (upperRight * lowerS * lowerLeft - lowerRight * upperLeftS);
    const auto last = (upperLeft + upperLeftS * middle) / upperRight;

    const UnitPolynomial numerator (middle, nyquistPower * last), denominator (middle, last);
    return { scale * numerator.c0 / denominator.c0,
             scale * numerator.c1 / denominator.c0,
             -scale * numerator.product / (4.0 * numerator.c0 * denominator.c0),
             denominator.c1 / denominator.c0,
             -denominator.product / (4.0 * square (denominator.c0)) };
}

} // namespace wrenamp::dsp
