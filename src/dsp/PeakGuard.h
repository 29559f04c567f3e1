#pragma once

#include <array>
#include <cstdint>

namespace wrenamp::limiter
{

/** Clips at once what even a look-ahead should not have to carry, softly when it has a knee, and keeps count of it. */
class PeakGuard
{
public:
    struct Report
    {
        std::int64_t limitedSamples = 0;
        std::int64_t events = 0; // runs of limited samples
        std::int64_t longestRun = 0;
        double largestReductionDb = 0.0;
        std::array<std::int64_t, 128> histogram {}; // of reductions, 0.1 dB a bin; the last bin takes all beyond
    };

    /** The ceiling in dB, and how far below it the knee starts. */
    void configure (double newCeilingDb, double newKneeDb) noexcept;

    /** What a sample with this peak is to be multiplied by. */
    [[nodiscard]] double gainFor (double peak) noexcept;

    void reset() noexcept;
    [[nodiscard]] const Report& getReport() const noexcept { return report; }

private:
    void count (double gain) noexcept;

    double ceiling = 1.0;
    double kneeWidth = 0.0;
    std::int64_t run = 0;
    Report report;
};

} // namespace wrenamp::limiter
