#include "analysis/StringTracker.h"

#include <cmath>
#include <utility>

namespace wrenamp::analysis
{

void StringTracker::start (Job next)
{
    job = std::move (next);
    pass = wholePass;
    stage = Stage::spectrum;
    redoCount = 0;
    redoRequested = false;
    rememberedHz = {};
}

StringTracker::Progress StringTracker::stepStringTracking()
{
    switch (stage)
    {
    case Stage::spectrum:
        passReadings[pass] = {}; // stays empty if this half is too quiet
        if (analyseSegment())
        {
            strings = findStrings (segment, job.targets, job.hum, rememberedHz);
            partials = listPartials (segment, job.targets, job.hum, strings);
            fitSweep = 0;
            stage = Stage::clustering;
        }
        else if (pass == wholePass)
        {
            return Progress::tooQuiet;
        }
        else
        {
            stage = Stage::finished;
        }
        break;

    case Stage::clustering:
        if (fitSweep > 0)
            correctPartials (partials, segment, job.targets, strings);
        clusters = groupPartials (partials, segment);
        nextCluster = 0;
        stage = Stage::fitting;
        break;

    case Stage::fitting:
        if (nextCluster < clusters.size())
        {
            fitPartials (fitter, partials, clusters[nextCluster++], fitSweep == 0);
        }
        else if (++fitSweep < 3)
        {
            stage = Stage::clustering;
        }
        else
        {
            finishFits();
            nextString = 0;
            stage = Stage::verdicts;
        }
        break;

    case Stage::verdicts:
        if (nextString < job.targets.count)
        {
            passReadings[pass].readings[static_cast<std::size_t> (nextString)] = judge (nextString);
            ++nextString;
        }
        else
        {
            stage = Stage::finished;
        }
        break;

    case Stage::finished:
        finishPass();
        if (pass == numPasses)
            return Progress::finished;
        stage = Stage::spectrum;
        break;
    }
    return Progress::working;
}

/** Returns false when this pass's part of the segment is too quiet. */
bool StringTracker::analyseSegment()
{
    const auto total = static_cast<int> (job.samples.size());
    const auto length = pass == wholePass ? total : total / 2;
    const auto* start = job.samples.data() + (pass == lateHalf ? total - length : 0);
    return segment.analyse (start, length, job.sampleRate, job.floorAmplitude, job.targets.bandTopHz (job.sampleRate));
}

void StringTracker::finishPass()
{
    // A steady tone was mistaken for a string and hides the real one: repeat the pass without that tone.
    if (redoRequested)
    {
        ++redoCount;
        redoRequested = false;
        return;
    }

    if (++pass == numPasses)
        crossCheck();
}

/** Discards the readings that the two halves do not confirm, and completes the result. */
void StringTracker::crossCheck()
{
    auto& whole = passReadings[wholePass];
    for (int string = 0; string < job.targets.count; ++string)
    {
        auto& reading = whole.readings[static_cast<std::size_t> (string)];
        if (reading.isMeasured() && ! halvesAgree (string, reading.sigmaCents))
        {
            reading.state = ReadingState::None;
            reading.cents = reading.frequencyHz = reading.sigmaCents = 0.0f;
        }
    }

    whole.stringCount = job.targets.count;
    whole.durationMs = static_cast<float> (1000.0 * job.seconds());
    whole.endSeconds = job.endSeconds;
    whole.attack = job.attack;
    whole.singleString = whole.numMeasured() == 1;
}

/** Returns whether the halves confirm the whole segment's reading. If so, adds their deviations to `sigmaCents`. */
bool StringTracker::halvesAgree (int string, float& sigmaCents) const noexcept
{
    const auto i = static_cast<std::size_t> (string);
    const auto& early = passReadings[earlyHalf].readings[i];
    const auto& late = passReadings[lateHalf].readings[i];
    if (! early.isMeasured() || ! late.isMeasured())
        return false;

    const auto tolerance = weights[i].maskedPitchFit ? 2.0f : 1.0f;
    const auto drift = early.cents - late.cents;
    const auto offset = passReadings[wholePass].readings[i].cents - 0.5f * (early.cents + late.cents);

    // The decay of a string slows down over time. A decay that speeds up comes from the beating of two tones.
    const auto dampingRise = passDamping[lateHalf][i] - passDamping[earlyHalf][i];

    const auto total = std::sqrt (offset * offset + sigmaCents * sigmaCents + drift * drift);
    const auto agree = std::abs (drift) <= tolerance && std::abs (offset) <= tolerance && std::abs (dampingRise) <= 0.3
                       && dampingRise <= 0.1 && total <= 0.5f * tolerance
                       && std::hypot (early.sigmaCents, late.sigmaCents) <= 0.7f * tolerance;
    if (agree)
        sigmaCents = total;
    return agree;
}

} // namespace wrenamp::analysis
