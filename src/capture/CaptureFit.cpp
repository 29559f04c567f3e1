#include "capture/CaptureFit.h"

#include "capture/GainFromDb.h"
#include "capture/NamStage.h"
#include "library/PackEntry.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <functional>
#include <numbers>
#include <vector>

namespace wrenamp::core
{

namespace
{

using Response = std::complex<double>;
using device::valueFor;
using mossgate::nam::NamStage;

// The low notes of guitar and bass, and frequencies between them
constexpr std::array<double, 15> toneHz { 30.0, 35.0,  41.2,  46.0,  55.0,  62.0,  73.4, 82.4,
                                          98.0, 110.0, 130.0, 150.0, 180.0, 220.0, 260.0 };
using Responses = std::array<Response, toneHz.size()>;

constexpr double twoPi = 2.0 * std::numbers::pi;

/** Returns the complex response of the stage at one frequency, measured over whole cycles after the stage has
    settled. */
std::optional<Response> measureTone (NamStage& stage, double hz, double rate, double amplitude)
{
    const auto settling = static_cast<size_t> (std::lround (0.1 * rate));
    const auto window = static_cast<size_t> (std::lround (std::ceil (0.15 * hz) * rate / hz));
    const auto omega = twoPi * hz / rate;

    std::vector<float> input (settling + window);
    for (size_t n = 0; n < input.size(); ++n)
        input[n] = static_cast<float> (amplitude * std::sin (omega * static_cast<double> (n)));

    auto output = input;
    for (size_t start = 0; start < output.size(); start += 512)
    {
        auto* chunk = output.data() + start;
        if (! stage.process (&chunk, 1, static_cast<int> (std::min<size_t> (512, output.size() - start)), false))
            return {};
    }

    Response in, out;
    for (size_t i = 0; i < window; ++i)
    {
        const auto hann = 0.5 - 0.5 * std::cos (twoPi * (static_cast<double> (i) + 0.5) / static_cast<double> (window));
        const auto probe = std::polar (hann, -omega * static_cast<double> (settling + i));
        in += probe * static_cast<double> (input[settling + i]);
        out += probe * static_cast<double> (output[settling + i]);
    }
    return std::norm (in) > 0.0 ? out / in : Response();
}

/** Returns the phase of the capture at each tone as a complex number of magnitude 1, or 0 where its output is nearly
    silent. */
std::optional<Responses> measurePhases (NamStage& stage, double rate, double amplitude, const std::atomic<bool>& stop)
{
    Responses responses;
    double total = 0.0;
    for (size_t k = 0; k < toneHz.size(); ++k)
    {
        const auto response = measureTone (stage, toneHz[k], rate, amplitude);
        if (! response || stop.load (std::memory_order_relaxed))
            return {};
        responses[k] = *response;
        total += std::abs (*response);
    }

    if (! (std::isfinite (total) && total > 1.0e-9 * static_cast<double> (toneHz.size())))
        return {};
    for (auto& response : responses)
        response = std::abs (response) > 1.0e-9 * total ? response / std::abs (response) : Response();
    return responses;
}

/** Returns the response of a first-order all-pass filter, which shifts the phase by 90 degrees at its corner frequency.
    A corner of 0 Hz means no filter. */
Responses allpass (double cornerHz, double rate)
{
    Responses responses;
    responses.fill (1.0);
    if (cornerHz > 0.0)
        for (size_t k = 0; k < toneHz.size(); ++k)
        {
            const auto ratio =
                std::tan (std::numbers::pi * toneHz[k] / rate) / std::tan (std::numbers::pi * cornerHz / rate);
            responses[k] = Response (1.0 - ratio * ratio, -2.0 * ratio) / (1.0 + ratio * ratio);
        }
    return responses;
}

/** Returns the phases that remain after a delay of this many samples has been removed. */
Responses withoutDelay (const Responses& phases, int delay, double rate)
{
    auto advanced = phases;
    for (size_t k = 0; k < toneHz.size(); ++k)
        advanced[k] *= std::polar (1.0, twoPi * toneHz[k] / rate * delay);
    return advanced;
}

/** Returns the correlation between the measured phases and the response of the filters. It equals the number of tones
    for a perfect match, and is negative for an inverted capture. */
double score (const Responses& phases, const Responses& filters)
{
    double sum = 0.0;
    for (size_t k = 0; k < toneHz.size(); ++k)
        sum += phases[k].real() * filters[k].real() + phases[k].imag() * filters[k].imag();
    return sum;
}

Responses product (const Responses& a, const Responses& b)
{
    Responses both;
    std::transform (a.begin(), a.end(), b.begin(), both.begin(), std::multiplies<>());
    return both;
}

struct Candidate
{
    int delay;
    double lowerHz, upperHz;
    double score;

    bool beats (const Candidate& other) const { return std::abs (score) > std::abs (other.score); }
};

/** Corner frequencies, evenly spaced on a logarithmic scale. The first entry is 0, which means no filter. */
struct CornerGrid
{
    explicit CornerGrid (double rate) : step (std::pow (std::min (0.45 * rate, 2000.0) / 10.0, 1.0 / 39.0))
    {
        for (size_t i = 1; i < hz.size(); ++i)
            hz[i] = 10.0 * std::pow (step, static_cast<double> (i - 1));
    }

    double step;
    std::array<double, 41> hz {};
};

/** Two all-pass filters in series. */
struct FilterPair
{
    FilterPair (double lower, double upper, double rate)
        : lowerHz (lower), upperHz (upper), response (product (allpass (lower, rate), allpass (upper, rate)))
    {
    }

    double lowerHz, upperHz;
    Responses response;
};

std::vector<FilterPair> pairsOf (const CornerGrid& grid, double rate)
{
    std::vector<FilterPair> pairs;
    for (size_t lower = 0; lower < grid.hz.size(); ++lower)
        for (size_t upper = lower; upper < grid.hz.size(); ++upper)
            pairs.emplace_back (grid.hz[lower], grid.hz[upper], rate);
    return pairs;
}

/** Returns pairs on a finer grid around the best pair of the coarse search. */
std::vector<FilterPair> pairsAround (const Candidate& coarse, const CornerGrid& grid, double rate)
{
    const auto around = [&grid] (double hz)
    {
        std::vector<double> corners;
        for (int eighth = -8; eighth <= 8; ++eighth)
            if (hz > 0.0 || eighth == 0)
                corners.push_back (hz * std::pow (grid.step, eighth / 8.0));
        return corners;
    };

    std::vector<FilterPair> pairs;
    for (const auto lower : around (coarse.lowerHz))
        for (const auto upper : around (coarse.upperHz))
            pairs.emplace_back (lower, upper, rate);
    return pairs;
}

/** Returns the candidate with the highest score among all pairs and delays, or `best` when none is better. */
Candidate search (const Responses& phases,
                  const std::vector<FilterPair>& pairs,
                  Candidate best,
                  int firstDelay,
                  int lastDelay,
                  double rate,
                  const std::atomic<bool>& stop)
{
    for (int delay = firstDelay; delay <= lastDelay && ! stop.load (std::memory_order_relaxed); ++delay)
    {
        const auto advanced = withoutDelay (phases, delay, rate);
        for (const auto& [lowerHz, upperHz, response] : pairs)
            if (const Candidate next { delay, lowerHz, upperHz, score (advanced, response) }; next.beats (best))
                best = next;
    }
    return best;
}

} // namespace

std::optional<mossgate::rigplayer::CleanMatch> fitCapture (NamStage& stage,
                                                           const std::string& modelName,
                                                           double inputDb,
                                                           const mossgate::rigplayer::Alignment& alignment,
                                                           const std::atomic<bool>& stop)
{
    const auto rate = stage.modelSampleRate() > 0.0 ? stage.modelSampleRate() : 48000.0;
    const auto phases = measurePhases (stage, rate, 0.1 * mossgate::gainFromDb (inputDb), stop);
    if (! phases)
        return {};

    const auto recordedLatency =
        valueFor (alignment.absoluteLatency, modelName, valueFor (alignment.relativeLatency, modelName));
    const auto referenceRate = alignment.referenceRate > 0.0 ? alignment.referenceRate : rate;
    const auto expected = static_cast<int> (std::max (0L, std::lround (recordedLatency * rate / referenceRate)));
    const auto largestDelay =
        static_cast<int> (std::max (std::lround (0.005 * rate), std::lround (0.00125 * rate) + expected));

    const auto noFilter = allpass (0.0, rate);
    // The alignment that the pack states: a latency and no filters
    const Candidate known { expected, 0.0, 0.0, score (withoutDelay (*phases, expected, rate), noFilter) };
    const auto knownScore = valueFor (alignment.inverted, modelName) ? -known.score : known.score;

    const CornerGrid grid (rate);
    const auto coarse = search (*phases, pairsOf (grid, rate), known, 0, largestDelay, rate, stop);
    const auto best = search (*phases,
                              pairsAround (coarse, grid, rate),
                              coarse,
                              std::max (coarse.delay - 3, 0),
                              std::min (coarse.delay + 3, largestDelay),
                              rate,
                              stop);

    if (stop.load (std::memory_order_relaxed)
        || ! (std::abs (best.score) > knownScore + 1.0e-12 * static_cast<double> (toneHz.size())))
        return {};

    std::array<double, 2> corners { best.lowerHz, best.upperHz };
    std::sort (corners.begin(), corners.end());
    if (corners[0] == 0.0)
        std::swap (corners[0], corners[1]);
    return mossgate::rigplayer::CleanMatch { best.delay, best.score < 0.0, corners, rate };
}

} // namespace wrenamp::core
