#pragma once

#include <array>
#include <cstdint>

namespace wrenamp::limiter
{

/** Clipper in front of the limiter's look-ahead. Clips the largest peaks, so that the limiter does not have to reduce
    the gain around them. The knee can be soft. Counts the clipped samples. */
class PeakGuard
{
public:
    struct Report
    {
        std::int64_t limitedSamples = 0;
        std::int64_t events = 0; // runs of limited samples
        std::int64_t longestRun = 0;
        double largestReductionDb = 0.0;
        std::array<std::int64_t, 128> histogram {}; // of gain reductions, 0.1 dB per bin; the last bin is open-ended
    };

    /** The ceiling in dB, and how far below it the knee starts. */
    void configure (double newCeilingDb, double newKneeDb) noexcept;

    /** Returns the gain for a sample whose largest magnitude over all channels is `peak`, and counts it. */
    [[nodiscard]] double gainFor (double peak) noexcept;

    void reset() noexcept;
    [[nodiscard]] const Report& getReport() const noexcept { return report; }

private:
    void count (double gain) noexcept;

    double ceiling = 1.0;
    double kneeWidth = 0.0;
    std::int64_t runLength = 0;
    Report report;
};

} // namespace wrenamp::limiter
