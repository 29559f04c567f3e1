#include "capture/SincResampler.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <numbers>

namespace mossgate::nam
{

namespace
{

constexpr int numTaps = 64;
constexpr int centre = 31; // the tap at the read position; there is one more behind it than before it
constexpr int numPhases = 512;

double besselI0 (double x)
{
    double sum = 1.0, term = 1.0;
    for (int k = 1; k <= 64 && term > 1.0e-18 * sum; ++k)
    {
        term *= (x / (2.0 * k)) * (x / (2.0 * k));
        sum += term;
    }
    return sum;
}

double kaiser (double x)
{
    constexpr double beta = 8.6; // leaves images 90 dB down
    return std::abs (x) < 1.0 ? besselI0 (beta * std::sqrt (1.0 - x * x)) / besselI0 (beta) : 0.0;
}

/** One row of taps for each phase, and one more so that a blend with the next row always finds one. */
std::vector<float> makeKernels (double cutoff)
{
    std::vector<float> table;
    table.reserve ((numPhases + 1) * numTaps);

    for (int phase = 0; phase <= numPhases; ++phase)
    {
        double row[numTaps], sum = 0.0;
        for (int tap = 0; tap < numTaps; ++tap)
        {
            const auto offset = tap - centre - static_cast<double> (phase) / numPhases;
            const auto angle = std::numbers::pi * cutoff * offset;
            const auto sinc = std::abs (offset) < 1.0e-12 ? 1.0 : std::sin (angle) / angle;
            row[tap] = cutoff * sinc * kaiser (offset / 32.0);
            sum += row[tap];
        }
        for (const auto tap : row)
            table.push_back (static_cast<float> (tap / sum));
    }
    return table;
}

/** Every model of a session needs the same two tables, so they are kept. */
std::shared_ptr<const std::vector<float>> kernelsFor (double cutoff)
{
    static std::mutex mutex;
    static std::map<double, std::shared_ptr<const std::vector<float>>> tables;

    const std::lock_guard lock (mutex);
    auto& table = tables[cutoff];
    if (table == nullptr)
        table = std::make_shared<const std::vector<float>> (makeKernels (cutoff));
    return table;
}

} // namespace

void SincResampler::prepare (double inputRate, double outputRate, int largestPush)
{
    kernels = kernelsFor (0.99 * std::min (outputRate / inputRate, 1.0));

    const auto step = inputRate / outputRate;
    wholeStep = static_cast<int> (step);
    fractionStep = step - wholeStep;

    fifo.assign (static_cast<size_t> (largestPush) * 2 + 16 + numTaps + 8, 0.0f);
    reset();
}

void SincResampler::reset() noexcept
{
    std::fill (fifo.begin(), fifo.end(), 0.0f);
    fill = numTaps;
    index = numTaps / 2;
    fraction = 0.0;
}

void SincResampler::push (const float* samples, int count) noexcept
{
    // Only a caller that never pulls gets here with a full buffer.
    if (const auto excess = fill + count - static_cast<int> (fifo.size()); excess > 0)
        discard (std::min (excess, fill));

    std::copy_n (samples, count, fifo.data() + fill);
    fill += count;
}

int SincResampler::pull (float* samples, int most) noexcept
{
    int made = 0;
    for (; made < most && index < fill - numTaps / 2; ++made)
    {
        const auto phase = fraction * numPhases;
        const auto row = static_cast<int> (phase);
        const auto blend = static_cast<float> (phase - row);
        const auto* taps = kernels->data() + row * numTaps;
        const auto* next = taps + numTaps;
        const auto* input = fifo.data() + index - centre;

        // Separate sums let the compiler use the whole width of the processor's registers.
        float sums[8] = {};
        for (int tap = 0; tap < numTaps; tap += 8)
            for (int lane = 0; lane < 8; ++lane)
                sums[lane] += (taps[tap + lane] + blend * (next[tap + lane] - taps[tap + lane])) * input[tap + lane];
        samples[made] = ((sums[0] + sums[4]) + (sums[1] + sums[5])) + ((sums[2] + sums[6]) + (sums[3] + sums[7]));

        index += wholeStep;
        fraction += fractionStep;
        if (fraction >= 1.0)
        {
            fraction -= 1.0;
            ++index;
        }
    }

    discard (std::min (index - centre, fill));
    return made;
}

void SincResampler::discard (int count) noexcept
{
    std::copy (fifo.data() + count, fifo.data() + fill, fifo.data());
    fill -= count;
    index = std::max (index - count, centre);
}

} // namespace mossgate::nam
