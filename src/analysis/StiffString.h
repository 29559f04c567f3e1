#pragma once

#include <vector>

namespace wrenamp::analysis
{

constexpr double centsPerLog = 1731.2340490667561; // 1200 / ln 2

/** As the variance of a logarithm. */
constexpr double squareOfCents (double cents) noexcept
{
    return cents * cents / (centsPerLog * centsPerLog);
}

/** What the partials of a string say about it. They lie at k * f0 * sqrt (1 + B * k * k): B is the string's stiffness.
 */
struct StiffStringFit
{
    bool valid = false;
    double logF0 = 0.0;
    double inharmonicity = 0.0; // B
    double varLogF0 = 0.0, covariance = 0.0, varInharmonicity = 0.0;

    /** The logarithm of partial k divided by k, and how uncertain that is. */
    double logOfPartial (int k) const noexcept;
    double varianceOfPartial (int k) const noexcept;
};

struct StiffStringPoint
{
    StiffStringPoint (int harmonic, double omega, double omegaVariance, bool isProtected = false) noexcept;

    double square;   // of the harmonic's number
    double log;      // of its frequency, divided by the number
    double variance; // of the logarithm
    bool isProtected;
};

using StiffStringPoints = std::vector<StiffStringPoint>;

/** Not valid without points. Real strings are stiff by about 0.0001, which counts as one more measurement. */
StiffStringFit fitStiffString (const StiffStringPoints&) noexcept;

/** Leaves out, one by one, up to four points that lie far beside the string that the others describe. */
StiffStringFit fitWithoutOutliers (StiffStringPoints);

} // namespace wrenamp::analysis
