#include "analysis/PolyTuner.h"

#include "analysis/StringTracker.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace wrenamp::analysis
{
namespace
{

constexpr double rateForStrums = 2400.0;
constexpr double workPerTick = 2'000'000.0;

std::uint64_t saturatingDifference (std::uint64_t a, std::uint64_t b) noexcept
{
    return a > b ? a - b : 0;
}

} // namespace

PolyTuner::PolyTuner() = default;
PolyTuner::~PolyTuner() = default;

void PolyTuner::setTargets (const Tuning& tuning, double referenceHz)
{
    targets = tunerStringTargets (tuning, referenceHz);
    heard.jobRunning = false;

    auto empty = targets.emptyReading();
    published.stringCount = empty.stringCount;
    published.readings = empty.readings;
}

void PolyTuner::prepare (double sampleRate)
{
    const auto inputRate = std::max (sampleRate, 8000.0);
    decimation = std::max (1, static_cast<int> (std::lround (inputRate / rateForStrums)));
    decimatedRate = inputRate / decimation;

    // Four biquads in series make an eighth-order Butterworth low-pass.
    const auto corner = twoPi * 0.36 * decimatedRate / inputRate;
    antiAlias = { dsp::BiquadCoefficients::lowPass (corner, 0.50979558),
                  dsp::BiquadCoefficients::lowPass (corner, 0.60134489),
                  dsp::BiquadCoefficients::lowPass (corner, 0.89997622),
                  dsp::BiquadCoefficients::lowPass (corner, 2.56291545) };
    attackHighPass =
        dsp::BiquadCoefficients::highPass (twoPi * std::min (0.2, 1000.0 / inputRate), std::numbers::sqrt2 / 2.0);

    envelopeCoefficient = 1.0 - std::exp (-1.0 / (0.008 * decimatedRate));
    powerCoefficient = 1.0 - std::exp (-1.0 / (0.05 * decimatedRate));
    envelopeDecimation = std::max (4, static_cast<int> (std::lround (0.01 * decimatedRate)));

    history.resize (historySize);
    humAnalysis = std::make_unique<HumAnalysis>();
    tracker = std::make_unique<StringTracker>();
    reset();
}

void PolyTuner::reset()
{
    heard = {};
    published = targets.emptyReading();
}

std::uint64_t PolyTuner::samplesIn (double seconds) const noexcept
{
    return static_cast<std::uint64_t> (std::lround (seconds * decimatedRate));
}

double PolyTuner::workDone() const noexcept
{
    return humAnalysis->workDone + tracker->workDone();
}

/** Returns a copy of the decimated signal between two positions. */
std::vector<float> PolyTuner::latest (std::uint64_t from, std::uint64_t to) const
{
    std::vector<float> samples;
    samples.reserve (to - from);
    for (auto i = from; i < to; ++i)
        samples.push_back (history[i % historySize]);
    return samples;
}

void PolyTuner::feed (const AnalysisRing& ring, AnalysisRing::Scratch& scratch, double floorDb)
{
    if (tracker == nullptr)
        return;
    floorAmplitude = std::pow (10.0, floorDb / 20.0);

    const auto wasPrimed = heard.ringPrimed;
    if (! wasPrimed)
        heard.ringReadCount = saturatingDifference (ring.written(), AnalysisRing::longestTake);
    heard.ringPrimed = true;

    const auto taken = ring.takeNew (heard.ringReadCount, scratch);
    if (wasPrimed && taken.skipped > 0)
    {
        // The dropped samples may have contained a pluck, so start over as after one.
        heard.attackSeen = true;
        heard.lastAttackAt = heard.position;
        heard.jobRunning = false;
    }
    std::for_each (taken.samples, taken.samples + taken.count, [this] (float sample) { takeSample (sample); });

    const auto workBefore = workDone();
    if (heard.position - heard.lastHumAt >= static_cast<std::uint64_t> (decimatedRate))
        analyseHum();

    heard.jobRunning = mayContinueJob() || startJob();
    while (heard.jobRunning)
    {
        const auto progress = tracker->stepStringTracking();
        heard.jobRunning = progress == StringTracker::Progress::working;
        if (progress == StringTracker::Progress::finished)
            published = tracker->reading();
        if (workDone() - workBefore >= workPerTick)
            break;
    }
}

void PolyTuner::takeSample (double sample)
{
    auto low = sample;
    for (std::size_t i = 0; i < antiAlias.size(); ++i)
        low = heard.antiAlias[i].process (antiAlias[i], low);
    const auto high = heard.attackHighPass.process (attackHighPass, sample);
    heard.highBandSum += high * high;

    if (++heard.decimationPhase == decimation)
    {
        heard.decimationPhase = 0;
        takeDecimated (low, heard.highBandSum / decimation);
        heard.highBandSum = 0.0;
    }
}

void PolyTuner::takeDecimated (double sample, double highBandPower)
{
    history[heard.position++ % historySize] = static_cast<float> (sample);

    heard.highBandFast += (highBandPower - heard.highBandFast) * envelopeCoefficient;
    heard.highBandSlow += (heard.highBandFast - heard.highBandSlow) * envelopeCoefficient;
    heard.signalPower += (sample * sample - heard.signalPower) * powerCoefficient;
    heard.peakPower = std::max (heard.peakPower, heard.signalPower);

    if (++heard.envelopePhase == envelopeDecimation)
    {
        heard.envelopePhase = 0;
        detectAttack();
    }
}

void PolyTuner::detectAttack()
{
    auto& envelope = heard.envelope;
    const auto loudest = *std::max_element (envelope.begin(), envelope.end());
    std::rotate (envelope.begin(), envelope.end() - 1, envelope.end());
    envelope.front() = heard.highBandSlow;

    const auto quietest = 0.03 * floorAmplitude; // amplitude of a sine, whose power is half its square
    if (heard.highBandSlow <= 2.0 * loudest || heard.highBandSlow <= 0.5 * quietest * quietest)
        return;

    // All onsets of a strum count as one attack: they are less than 150 ms apart.
    const auto shortest = static_cast<std::uint64_t> (0.15 * decimatedRate);
    if (! heard.attackSeen || heard.position - heard.lastAttackAt > shortest)
    {
        ++heard.attackCount;
        analyseHum(); // in the pause before the pluck
        if (heard.position > shortest)
        {
            heard.peakValid = true;
            heard.peakPower = heard.signalPower;
        }
        heard.attackSeen = true;
    }
    heard.lastAttackAt = heard.position;
}

void PolyTuner::analyseHum()
{
    heard.lastHumAt = heard.position;

    const auto end = saturatingDifference (heard.position, samplesIn (0.05));
    auto start = saturatingDifference (end, samplesIn (0.6));
    if (heard.attackSeen)
        start = std::max (start, heard.lastAttackAt + samplesIn (0.1));
    if (start >= end || end - start < samplesIn (0.35))
        return;

    // 35 dB below the peak of the last note
    const auto loudestPower =
        heard.peakValid ? heard.peakPower * std::pow (10.0, -3.5) : std::numeric_limits<double>::infinity();
    const auto hum = humAnalysis->analyse (
        latest (start, end), { decimatedRate, targets.bandTopHz (decimatedRate), floorAmplitude, loudestPower });
    if (hum.has_value())
        heard.hum = *hum;
}

/** Returns false when the running measurement is obsolete: there was a new pluck, or it has taken too long. */
bool PolyTuner::mayContinueJob() const noexcept
{
    return heard.jobRunning && heard.lastJobAttack == heard.attackCount
           && heard.position - heard.jobStart < historySize;
}

bool PolyTuner::startJob()
{
    const auto shortest = samplesIn (1.0);
    const auto settled = heard.attackSeen ? heard.lastAttackAt + samplesIn (0.25) : 0;
    const auto start = std::max (settled, saturatingDifference (heard.position, StringTracker::longestSegment));
    if (heard.position < start + shortest
        || (heard.attackCount == heard.lastJobAttack && heard.position - heard.lastJobAt < samplesIn (0.2)))
        return false;

    heard.lastJobAt = heard.position;
    heard.lastJobAttack = heard.attackCount;
    heard.jobStart = start;
    tracker->start ({ .samples = latest (start, heard.position),
                      .sampleRate = decimatedRate,
                      .floorAmplitude = floorAmplitude,
                      .targets = targets,
                      .hum = heard.hum,
                      .endSeconds = static_cast<double> (heard.position) / decimatedRate,
                      .attack = heard.attackCount });
    return true;
}

} // namespace wrenamp::analysis
