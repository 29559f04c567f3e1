#pragma once

#include "analysis/StringDetector.h"

#include <array>
#include <vector>

namespace wrenamp::analysis
{

/** Measures every string of a tuning in one segment of sound: first in the whole segment, then in each half as a
    cross-check. A measurement takes too long for a single tick, so it is divided into small steps.

    The steps are implemented in other files: StringCandidates finds the strings that may be ringing, PartialFits fits
    their partials to the spectrum, and StringDetector decides which strings are ringing and measures them. */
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
    const PolyReading& reading() const noexcept { return result; }

    /** Returns the estimated number of operations so far. */
    double workDone() const noexcept { return spectrum.workDone + fitter.workDone; }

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
        candidates, // find the strings that may be ringing, and list their partials
        clusters,   // group the partials for the next sweep of fits
        fits,       // fit one cluster per step
        readings    // measure one string per step
    };

    bool analyseSpectrum();
    void measureNextString();
    Progress finishPass();
    bool storeSteadyTones();
    PolyReading crossCheck() const;

    Job job;
    std::size_t pass = wholePass;
    std::array<std::array<MeasuredString, mostStrings>, numPasses> measured;
    int repeatCount = 0;
    std::array<double, mostStrings> steadyTonesHz {}; // steady tones that were mistaken for a string; 0: none
    PolyReading result;

    // The current pass
    Stage stage = Stage::candidates;
    int fitSweep = 0; // sweeps of fits that are complete
    std::size_t nextCluster = 0;
    int nextString = 0;
    SegmentSpectrum spectrum;
    ClusterFitter fitter { spectrum };
    StringTracks strings;
    std::vector<Partial> partials;
    std::vector<Cluster> clusters;
};

} // namespace wrenamp::analysis
