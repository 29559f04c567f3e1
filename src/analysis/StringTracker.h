#pragma once

#include "analysis/ClusterFitter.h"
#include "analysis/HumModel.h"
#include "analysis/SegmentSpectrum.h"
#include "analysis/StiffString.h"
#include "analysis/StringTargets.h"

#include <array>
#include <vector>

namespace wrenamp::analysis
{

/** Measures every string of a tuning in one stretch of sound: the whole of it, then each half, which have to agree. It
    works in small steps, because a strum takes longer than the message thread can wait. */
class StringTracker
{
public:
    /** The samples that a job can have at most. */
    static constexpr int longestSegment = SegmentSpectrum::longestSegment;

    struct Job
    {
        std::vector<float> samples;
        double sampleRate = 0.0;
        double floorAmplitude = 0.0;
        StringTargets targets;
        HumModel hum;
        double endSeconds = 0.0; // this and the attack are only passed on to the reading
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
    StringTracker (const StringTracker&) = delete; // the fitter refers to the members
    StringTracker& operator= (const StringTracker&) = delete;

    void start (Job);
    Progress stepStringTracking();

    /** Once the job is finished. */
    const PolyReading& reading() const noexcept { return passReadings[wholePass]; }

    /** Estimated operations, ever. */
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

    enum class CandidateKind
    {
        None,
        Own,   // a fundamental that is nobody else's
        Shared // one where a lower string has a partial, too
    };

    struct StringTrack
    {
        CandidateKind kind = CandidateKind::None;
        bool humOnly = false; // what a shared one coincides with is hum
        double lowHz = 0.0, highHz = 0.0;
        std::vector<double> seriesHz; // of its partials, the fundamental first
    };

    enum class Claim
    {
        none,
        byHum,
        byString
    };

    /** A frequency that is taken. */
    struct Exclusion
    {
        double hz;
        bool fixed; // by hum or another steady tone, not by a string
    };

    using StringValues = std::array<double, mostStrings>;

    static constexpr std::size_t mostPartials = 128;
    static constexpr int longestSeries = 40;

    StringTrack& track (int string) noexcept { return strings[static_cast<std::size_t> (string)]; }
    const StringTrack& track (int string) const noexcept { return strings[static_cast<std::size_t> (string)]; }
    double targetOf (int string) const noexcept { return job.targets.hz[static_cast<std::size_t> (string)]; }
    double hzOf (const Partial& partial) const noexcept { return segment.toHz (partial.omega); }
    double levelOf (const Partial& partial) const noexcept { return partial.level (segment.segmentLength); }
    static double sigmaCentsOf (const Partial&) noexcept;

    // The job as a whole
    void finishPass();
    void crossCheck();
    bool halvesAgree (int string, float& sigmaCents) const noexcept;

    // Stage 1: where the strings might be
    bool findStrings();
    void listExclusions();
    void exclude (double hz, bool fixed);
    Claim claimOn (double hz) const noexcept;
    bool findFundamental (int position);
    double findSecondHarmonic (int string) const;
    void followSeries (StringTrack&, double fundamentalHz) const;
    void fillPartials();

    // Stage 2: partials that are measured together
    void buildClusters();
    void adoptStrayPartials();
    void reseedStrayPartials();
    void groupPartials();

    // Stage 3: what the partials are exactly
    void fitNextCluster();
    void fitContested (Cluster&, int maxIterations);
    void finishFits();
    bool suspectHum() const;

    // Stage 4: which strings sound
    StringReading judge (int string);
    bool isPresent (int string);
    const Partial* findFundamentalPartial (int string) const;
    bool isCovered (int string, double hz) const;
    bool rejectSteadyTone (int string, const Partial& fundamental, double hz);
    bool isOffItsSeries (int string, const Partial& fundamental) const;

    // Questions about a string's partials
    bool counts (const Partial&, int string) const noexcept;
    bool isRival (const Partial&, int string) const noexcept;
    StiffStringFit fitStringPartials (int string, const Partial& leftOut) const;
    bool harmonicsConfirm (int string, const Partial& candidate) const;
    bool isOvertoneOfLower (int string, double hz, double toleranceHz) const;
    bool isSharedHarmonic (int string, const Partial&) const;

    struct Pitch
    {
        double hz, sigmaCents;
    };
    Pitch stringPitch (int string, const Partial& fallback);

    Job job;

    // The whole job
    std::size_t pass = wholePass;
    std::array<PolyReading, numPasses> passReadings;
    std::array<StringValues, numPasses> passDamping {}; // of the fundamentals, per second
    int redoCount = 0;
    bool redoRequested = false;
    StringValues rememberedHz {}; // steady tones that were taken for a string; 0 is none

    // One pass
    Stage stage = Stage::spectrum;
    int fitSweep = 0;
    std::size_t nextCluster = 0;
    int nextString = 0;
    SegmentSpectrum segment;
    std::vector<Exclusion> exclusions;
    std::array<StringTrack, mostStrings> strings;
    std::vector<Partial> partials;
    std::vector<Cluster> clusters;
    ClusterFitter fitter { segment, partials };
    StringValues stringLevel {};
    bool humSuspected = false;

    // Found in the whole pass, used in all three
    std::array<std::array<double, longestSeries + 1>, mostStrings> harmonicPower {};
    std::array<std::array<bool, longestSeries + 1>, mostStrings> harmonicShared {};
    std::array<bool, mostStrings> maskedPitchFit {}; // shared harmonics were replaced by what the others predict
};

} // namespace wrenamp::analysis
