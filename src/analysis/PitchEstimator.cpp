#include "analysis/PitchEstimator.h"

#include "analysis/Pitch.h"
#include "dsp/Peak.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

namespace wrenamp::analysis
{
namespace
{

constexpr double targetRateForPitch = 12000.0;
constexpr double highestHz = 1600.0;
constexpr double cornerHz = 1500.0;
constexpr std::size_t longestSignal = 3072;
constexpr std::size_t settling = 128; // decimated samples until the start-up transient of the low-pass is over
constexpr int mostPeriods = 8;
constexpr double minPeakHeight = 0.85;

double dotProduct (const double* a, const double* b, int length) noexcept
{
    // Eight independent sums: with a single one, each addition would have to wait for the previous one.
    std::array<double, 8> sums {};
    int i = 0;
    for (; i + 8 <= length; i += 8)
        for (int k = 0; k < 8; ++k)
            sums[static_cast<std::size_t> (k)] += a[i + k] * b[i + k];
    for (; i < length; ++i)
        sums[0] += a[i] * b[i];
    return std::accumulate (sums.begin(), sums.end(), 0.0);
}

/** Returns the position of the peak of a cosine through three samples, relative to the middle one. On the highest
    notes, whose periods are only ten samples long, a parabola would be 0.2 cents off. */
double cosineOffset (double before, double at, double after) noexcept
{
    const auto omega = std::acos (std::clamp ((before + after) / (2.0 * at), -1.0, 1.0));
    return omega > 1e-6 ? std::atan ((after - before) / (2.0 * at * std::sin (omega))) / omega : 0.0;
}

} // namespace

void PitchEstimator::prepare (double sampleRate)
{
    const auto analysisRate = std::max (sampleRate, 8000.0);
    const auto factor = std::max (1.0, std::round (analysisRate / targetRateForPitch));
    decimation = factor <= 128.0 ? static_cast<int> (factor) : 0;
    rate = analysisRate / factor;

    // Two biquads in series make a fourth-order Butterworth low-pass.
    const auto omega = twoPi * cornerHz / analysisRate;
    lowPass = { dsp::BiquadCoefficients::lowPass (omega, 0.5411961),
                dsp::BiquadCoefficients::lowPass (omega, 1.30656296) };
    if (fft.getSize() == 0 && ! fft.setSize (8192)) // room for the convolution of two signals of the maximum length
        decimation = 0;
}

void PitchEstimator::decimate (const AnalysisRing::Snapshot& snapshot)
{
    signal.clear();
    std::array<dsp::BiquadState<double>, 2> states;
    int phase = 0;

    // Filter only the newest samples: older ones would be dropped below.
    const auto step = static_cast<std::size_t> (decimation), numDecimated = snapshot.size() / step;
    const auto numSkipped = numDecimated - std::min (numDecimated, longestSignal + settling);
    for (const auto sample : std::span (snapshot).subspan (numSkipped * step))
    {
        const auto filtered = states[1].process (lowPass[1], states[0].process (lowPass[0], sample));
        if (++phase == decimation)
        {
            phase = 0;
            signal.push_back (filtered);
        }
    }

    if (signal.size() > longestSignal)
        signal.erase (signal.begin(), signal.end() - longestSignal);
}

float PitchEstimator::estimate (const AnalysisRing::Snapshot& snapshot, double lowestHz, double floorAmplitude)
{
    if (decimation == 0)
        return 0.0f;

    // Skip the analysis of near silence: filtering cannot raise it above the floor.
    if (dsp::peakOf (snapshot.data(), static_cast<int> (snapshot.size())) < 0.5 * floorAmplitude)
        return 0.0f;

    decimate (snapshot);
    const auto length = static_cast<int> (signal.size());
    const auto mean = std::accumulate (signal.begin(), signal.end(), 0.0) / length;

    energyBefore.assign (1, 0.0);
    for (auto& sample : signal)
    {
        sample -= mean;
        energyBefore.push_back (energyBefore.back() + sample * sample);
    }

    if (std::sqrt (energyBefore.back() / length) < floorAmplitude)
        return 0.0f;

    const auto shortest = std::max (2, static_cast<int> (rate / highestHz));
    const auto longest = std::min (length / 2, static_cast<int> (rate / lowestHz));
    if (shortest + 2 >= longest)
        return 0.0f;

    correlate();
    autocorrelation.clear();
    for (int lag = 0; lag <= longest; ++lag)
        autocorrelation.push_back (normalise (lag, rawAutocorrelation[static_cast<std::size_t> (length - 1 + lag)]));

    // Skip the main lobe around lag 0: search for peaks only after the autocorrelation has first turned negative.
    const auto zeroCrossing =
        std::find_if (autocorrelation.begin(), autocorrelation.end(), [] (double value) { return value <= 0.0; });
    const auto start = std::max (shortest, static_cast<int> (zeroCrossing - autocorrelation.begin()));

    const auto at = [this] (int lag) { return autocorrelation[static_cast<std::size_t> (lag)]; };
    const auto isPeak = [&at] (int lag) { return at (lag) > at (lag - 1) && at (lag) >= at (lag + 1); };

    double highest = 0.0;
    for (int lag = start; lag < longest; ++lag)
        if (isPeak (lag))
            highest = std::max (highest, at (lag));
    if (highest <= 0.0)
        return 0.0f;

    // Multiples of the period match just as well, so take the first peak that is nearly as high as the highest.
    auto lag = start;
    while (! isPeak (lag) || at (lag) < 0.9 * highest)
        ++lag;

    const auto peak = interpolate (lag, at (lag - 1), at (lag), at (lag + 1));
    return peak.height < minPeakHeight ? 0.0f : static_cast<float> (rate / refine (peak));
}

/** Computes the autocorrelation for all lags at once, by convolving the signal with its time reversal. */
void PitchEstimator::correlate()
{
    const auto size = static_cast<std::size_t> (fft.getSize());
    const auto transform = [&] (auto begin, auto end, std::vector<float>& spectrum)
    {
        spectrum.assign (size, 0.0f);
        std::copy (begin, end, spectrum.begin());
        fft.forward (spectrum.data(), spectrum.data());
    };
    transform (signal.begin(), signal.end(), forwards);
    transform (signal.rbegin(), signal.rend(), backwards);
    rawAutocorrelation.assign (size, 0.0f);
    fft.convolveAccumulate (forwards.data(), backwards.data(), rawAutocorrelation.data());
    fft.inverse (rawAutocorrelation.data(), rawAutocorrelation.data());
}

/** Normalises an autocorrelation value by the energy of the two parts that overlap at this lag. The result is 1 for an
    exact repetition and -1 for an inverted one. */
double PitchEstimator::normalise (int lag, double product) const
{
    const auto length = static_cast<int> (signal.size());
    const auto energy = energyBefore[static_cast<std::size_t> (length - lag)] + energyBefore.back()
                        - energyBefore[static_cast<std::size_t> (lag)];
    return energy > 1e-12 ? 2.0 * product / energy : 0.0;
}

PitchEstimator::Peak PitchEstimator::interpolate (int lag, double before, double at, double after) const
{
    const auto curvature = before - 2.0 * at + after;
    const auto offset = std::abs (curvature) > 1e-12 ? std::clamp (0.5 * (before - after) / curvature, -1.0, 1.0) : 0.0;
    return { lag + offset, std::min (1.0, at - 0.25 * (before - after) * offset) };
}

/** Returns a more precise period: the lag of several periods, divided by their number. */
double PitchEstimator::refine (Peak peak)
{
    const auto length = static_cast<int> (signal.size());
    const auto periods = std::min (mostPeriods, static_cast<int> (length / (2.0 * peak.lag)));
    if (periods < 2)
        return peak.lag;

    const auto centre = static_cast<int> (std::lround (peak.lag * periods));
    const auto reach = std::max (2, static_cast<int> (0.25 * peak.lag));
    if (centre + reach >= length - 1 || centre - reach < 2)
        return peak.lag;

    // One extra lag on each side for the interpolation.
    const auto first = centre - reach - 1;
    autocorrelation.clear();
    for (int lag = first; lag <= centre + reach + 1; ++lag)
        autocorrelation.push_back (normalise (lag, dotProduct (signal.data(), signal.data() + lag, length - lag)));

    const auto best = std::max_element (autocorrelation.begin() + 1, autocorrelation.end() - 1);
    if (best[0] <= best[-1] || best[0] < best[1] || best[0] <= 0.75 * peak.height)
        return peak.lag;

    const auto lag = first + static_cast<int> (best - autocorrelation.begin());
    return (lag + cosineOffset (best[-1], best[0], best[1])) / periods;
}

} // namespace wrenamp::analysis
