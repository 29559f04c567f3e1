#pragma once

#include "dsp/Biquad.h"
#include "dsp/CharacterStage.h"
#include "dsp/DynamicsStage.h"
#include "dsp/LastNotes.h"
#include "dsp/OnOffRamp.h"
#include "dsp/SignalTaps.h"

#include <cstdint>
#include <vector>

namespace wrenamp::compressor
{

enum class Character
{
    smooth,
    punchy,
    opto,
    fet,
    squash
};

struct Settings
{
    double mix = 0.5; // 0 puts the compressor to rest
    double thresholdDb = -24.0;
    double ratio = 4.0;
    int attack = 1;  // slow, medium, fast
    int release = 0; // automatic, fast, slow
    Character character = Character::opto;

    bool operator== (const Settings&) const = default;
};

/** Evens out the level of the instrument. One instance a channel. */
class Compressor
{
public:
    /** The first block starts with its mix in full effect. */
    [[nodiscard]] bool prepare (double sampleRate, int maximumSamples);

    /** Forgets the signal, but for the last notes that jumpTo() needs. The compressor listens for a moment before it
        fades back in. */
    void reset() noexcept;

    /** reset(), then straight in with this mix: for a channel that starts together with its sound. */
    void startWith (double mix) noexcept;

    /** Another sound takes over, and the guitar arrives louder by `inputDb`. It goes on as if it had played the last
        notes too. */
    void jumpTo (const Settings& settings, double inputDb = 0.0) noexcept;

    /** Works in place. A block longer than prepared is left as it is. */
    void process (float* samples, int numSamples, const OnOffRamp& ramp, const Settings& settings) noexcept;

    /** At the end of the last block, in dB: 0 or negative. */
    [[nodiscard]] float getGainReductionDb() const noexcept { return gainReductionDb; }

    void setTapsWanted (bool wanted) noexcept { tapsWanted = wanted; }

    /** The signals of the last block, or null when it was not tapped. They hold until the next call. */
    [[nodiscard]] const SignalTaps* getTaps() const noexcept { return tapped ? &taps : nullptr; }

private:
    /** The signals of one block. */
    struct Buffers
    {
        std::vector<float> dry, detector, clean, character, characterGainDb, wet, output;
        std::vector<float> gainDb; // of the clean stage, then of the blend that is heard
    };

    void setRate (double newRate) noexcept;
    void play (float* samples, int numSamples, const OnOffRamp& ramp, const Settings& settings) noexcept;
    void takeTargets (const Settings& settings) noexcept;
    void tick (const Settings& settings) noexcept;
    void configureCleanStage (bool rms, double attackMs, double releaseMs) noexcept;
    void runGainStages (int from, int numSamples) noexcept;
    void mixDown (float* samples, int from, int to, int blockLength, const OnOffRamp& ramp) noexcept;
    void tidy() noexcept;

    double rate = 48000.0;
    int maximumBlock = 0;
    int controlPeriod = 48;
    bool prepared = false;
    bool active = false; // there is something to forget
    bool fresh = false;  // nothing was played since prepare()
    Buffers buffers;

    dsp::BiquadCoefficients rumbleFilter;
    dsp::BiquadState<double> rumbleState;
    dsp::DynamicsStage cleanStage;
    dsp::DynamicsConfig cleanConfig;
    CharacterStage characterStage;
    bool characterRuns = false;

    // The controls glide from tick to tick, the levels from sample to sample.
    double thresholdTargetDb = -24.0, thresholdDb = -24.0;
    double ratioTarget = 4.0, ratio = 4.0;
    bool gliding = false;                  // false: the next tick takes the targets at once
    double blendTarget = 0.0, blend = 0.0; // 0: the clean stage is heard, 1: the character stage
    double mixTarget = 0.0, mix = 0.0;

    double averageReductionDb = 0.0; // chooses the automatic release
    double learnedReductionDb = 0.0; // what the make-up gives back
    double makeupDb = 0.0;
    double makeupAttackShare = 1.0, makeupReleaseShare = 1.0;
    double inputPeak = 0.0;
    LastNotes lastNotes; // also while it rests: the next sound may need them
    Settings lastSettings;

    int sinceTick = 0;      // samples
    std::int64_t clock = 0; // samples since the start; far more when there is nothing to wait for
    double fadeDelay = 0.0;

    float gainReductionDb = 0.0f;
    SignalTaps taps;
    bool tapsWanted = false;
    bool tapped = false;
};

} // namespace wrenamp::compressor
