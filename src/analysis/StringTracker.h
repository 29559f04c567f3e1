#pragma once

#include "analysis/HumModel.h"
#include "analysis/PartialFits.h"
#include "analysis/SegmentSpectrum.h"
#include "analysis/StiffString.h"
#include "analysis/StringCandidates.h"
#include "analysis/StringPitch.h"
#include "analysis/StringTargets.h"

#include <array>
#include <vector>

namespace wrenamp::analysis
{

/** Measures every string of a tuning in one segment of sound: first in the whole segment, then in each half as a
    cross-check. A measurement takes too long for a single tick, so it is divided into small steps. */
class StringTracker
{
public:
    /** Maximum number of samples of a job. */
    static constexpr int longestSegment = SegmentSpectrum::longestSegment;

    struct Job
    {
        std::vector<float> samples;
        double sampleRate = 0.0;
        double floorAmplitude = 0.0;
        StringTargets targets;
        HumModel hum;
        double endSeconds = 0.0; // endSeconds and attack are only copied to the reading
        int attack = 0;

        double seconds() const noexcept { return static_cast<double> (samples.size()) / sampleRate; }
    };

    enum class Progress
    {
        working,
        tooQuiet, // the job is over without a reading
        finished
    };

    StringTracker() = default;
    StringTracker (const StringTracker&) = delete; // the fitter holds a reference to a member
    StringTracker& operator= (const StringTracker&) = delete;

    void start (Job);
    Progress stepStringTracking();

    /** Valid once the job is finished. */
    const PolyReading& reading() const noexcept { return passReadings[wholePass]; }

    /** Returns the estimated number of operations so far. */
    double workDone() const noexcept { return segment.workDone + fitter.workDone; }

private:
    enum Pass
    {
        wholePass,
        earlyHalf,
        lateHalf,
        numPasses
    };

    enum class Stage
    {
        spectrum,
        clustering,
        fitting,
        verdicts,
        finished
    };

    using StringValues = std::array<double, mostStrings>;

    const StringTrack& track (int string) const noexcept { return strings[static_cast<std::size_t> (string)]; }
    double targetOf (int string) const noexcept { return job.targets.hz[static_cast<std::size_t> (string)]; }
    double hzOf (const Partial& partial) const noexcept { return segment.toHz (partial.omega); }
    double levelOf (const Partial& partial) const noexcept { return partial.level (segment.segmentLength); }

    // The whole job
    void finishPass();
    void crossCheck();
    bool halvesAgree (int string, float& sigmaCents) const noexcept;

    bool analyseSegment();

    void finishFits();
    bool suspectHum() const;

    // Stage 4: decide which strings are ringing, and measure them
    StringReading judge (int string);
    bool isPresent (int string);
    const Partial* findFundamentalPartial (int string) const;
    bool isCovered (int string, double hz) const;
    bool rejectSteadyTone (int string, const Partial& fundamental, double hz);
    bool isOffItsSeries (const Partial& fundamental) const;

    // Helpers for the partials of a string
    bool isRival (const Partial&, int string) const noexcept;
    bool harmonicsConfirm (int string, const Partial& candidate) const;
    bool isOvertoneOfLower (int string, double hz, double toleranceHz) const;

    Job job;

    // The whole job
    std::size_t pass = wholePass;
    std::array<PolyReading, numPasses> passReadings;
    std::array<StringValues, numPasses> passDamping {}; // decay of the fundamentals, per second
    int redoCount = 0;
    bool redoRequested = false;
    StringValues rememberedHz {}; // steady tones that were mistaken for a string; 0: none

    // One pass
    Stage stage = Stage::spectrum;
    int fitSweep = 0;
    std::size_t nextCluster = 0;
    int nextString = 0;
    SegmentSpectrum segment;
    StringTracks strings;
    std::vector<Partial> partials;
    std::vector<Cluster> clusters;
    ClusterFitter fitter { segment };
    StringValues stringLevel {};
    bool humSuspected = false;

    // Determined in the pass over the whole segment, used in all three
    std::array<HarmonicWeights, mostStrings> weights;
};

} // namespace wrenamp::analysis
