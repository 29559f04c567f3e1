#pragma once

#include <vector>

namespace wrenamp::analysis
{

constexpr double centsPerLog = 1731.2340490667561; // 1200 / ln 2

/** Converts a standard deviation in cents to the variance of the logarithm of a frequency. */
constexpr double logVarianceOfCents (double cents) noexcept
{
    return cents * cents / (centsPerLog * centsPerLog);
}

// Fits limit the inharmonicity of a string to the range from 0 to `largestInharmonicity`. They include the typical
// value as one more measurement, because a few partials do not determine the inharmonicity precisely.
constexpr double typicalInharmonicity = 1e-4;
constexpr double inharmonicityWeight = 2.5e7; // 1 / sigma^2 with a sigma of 0.0002
constexpr double largestInharmonicity = 0.003;

/** Fundamental and stiffness of a string, fitted to its partials. Partial k lies at k * f0 * sqrt (1 + B * k * k),
    where B is the inharmonicity. Frequencies are in radians per sample. */
struct StiffStringFit
{
    bool valid = false;
    double logF0 = 0.0;
    double inharmonicity = 0.0; // B
    double varLogF0 = 0.0, covariance = 0.0, varInharmonicity = 0.0;

    /** Returns log (f / k) for the predicted frequency f of partial k, and the variance of that logarithm. */
    double logOfPartial (int k) const noexcept;
    double varianceOfPartial (int k) const noexcept;
};

/** A measured partial. */
struct StiffStringPoint
{
    StiffStringPoint (int harmonic, double omega, double omegaVariance, bool isProtected = false) noexcept;

    double square;    // harmonic number squared
    double log;       // logarithm of the frequency divided by the harmonic number
    double variance;  // variance of `log`
    bool isProtected; // never removed as an outlier
};

using StiffStringPoints = std::vector<StiffStringPoint>;

/** Returns an invalid fit if there are no points. */
StiffStringFit fitStiffString (const StiffStringPoints&) noexcept;

/** As fitStiffString(), but removes up to four outliers first. */
StiffStringFit fitWithoutOutliers (StiffStringPoints);

} // namespace wrenamp::analysis
