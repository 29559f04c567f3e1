#pragma once

#include <cmath>

namespace wrenamp::dsp
{

/** Kaiser window for the windowed-sinc filters of the resamplers. */
class KaiserWindow
{
public:
    explicit KaiserWindow (double newBeta) : beta (newBeta), peak (bessel (newBeta)) {}

    /** `position` runs from -1 to 1; the window is 0 outside. */
    double operator() (double position) const
    {
        const auto rest = 1.0 - position * position;
        return rest < 0.0 ? 0.0 : bessel (beta * std::sqrt (rest)) / peak;
    }

private:
    /** The modified Bessel function of the first kind and order 0. */
    static double bessel (double x)
    {
        auto sum = 1.0, term = 1.0;
        for (int k = 1; k < 64; ++k)
        {
            term *= x * x / 4.0 / (k * k);
            sum += term;
            if (term < sum * 1e-17)
                break;
        }
        return sum;
    }

    double beta, peak;
};

} // namespace wrenamp::dsp
