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
    double mix = 0.5; // 0 switches the compressor off
    double thresholdDb = -24.0;
    double ratio = 4.0;
    int attack = 1;  // slow, medium, fast
    int release = 0; // automatic, fast, slow
    Character character = Character::opto;

    bool operator== (const Settings&) const = default;
};

/** Compressor for one channel, with automatic make-up gain and a dry/wet mix. */
class Compressor
{
public:
    /** The first block applies its mix at once, without a fade-in. */
    [[nodiscard]] bool prepare (double sampleRate, int maximumSamples);

    /** Clears the running state, except the last notes that jumpTo() needs. The detector then settles for a moment
        before the compressor fades in. */
    void reset() noexcept;

    /** Like reset(), but the next block applies this mix at once, without settling and fade-in. */
    void startWith (double mix) noexcept;

    /** Applies the settings of another preset at once. `inputDb` is the change of the input level that comes with it.
        Replays the last notes with the new settings, so that the gain reduction starts at the right level. */
    void jumpTo (const Settings& settings, double inputDb = 0.0) noexcept;

    /** Works in place. Blocks longer than prepared are left unchanged. */
    void process (float* samples, int numSamples, const OnOffRamp& ramp, const Settings& settings) noexcept;

    /** At the end of the last block, in dB: 0 or negative. */
    [[nodiscard]] float getGainReductionDb() const noexcept { return gainReductionDb; }

    void setTapsWanted (bool wanted) noexcept { tapsWanted = wanted; }

    /** Returns the signals of the last block, valid until the next one, or nullptr when it was not tapped. */
    [[nodiscard]] const SignalTaps* getTaps() const noexcept { return tapped ? &taps : nullptr; }

private:
    /** The signals of one block. */
    struct Buffers
    {
        std::vector<float> dry, detector, clean, character, characterGainDb, wet, output;
        std::vector<float> gainDb; // of the clean stage, then of the blend of both stages
    };

    void setRate (double newRate, double tickSeconds = 0.001) noexcept;
    void play (float* samples, int numSamples, const OnOffRamp& ramp, const Settings& settings) noexcept;
    void updateTargets (const Settings& settings) noexcept;
    void tick (const Settings& settings) noexcept;
    void configureCleanStage (bool rms, double attackMs, double releaseMs) noexcept;
    void runGainStages (int from, int numSamples, bool audible) noexcept;
    void mixDown (float* samples, int from, int to, int blockLength, const OnOffRamp& ramp) noexcept;
    void tidy() noexcept;

    double rate = 48000.0;
    int maximumBlock = 0;
    int controlPeriod = 48;
    bool prepared = false;
    bool active = false;       // has processed a block since reset()
    bool isFirstBlock = false; // the next block is the first since prepare(): it needs no fade-in
    Buffers buffers;

    dsp::BiquadCoefficients rumbleFilter;
    dsp::BiquadState<double> rumbleState;
    dsp::DynamicsStage cleanStage;
    dsp::DynamicsConfig cleanConfig;
    CharacterStage characterStage;
    bool characterRuns = false;
    bool skipsCleanStage = false; // during most of a replay, to save time

    // Threshold and ratio glide once per tick, blend and mix once per sample.
    double thresholdTargetDb = -24.0, thresholdDb = -24.0;
    double ratioTarget = 4.0, ratio = 4.0;
    bool gliding = false;                  // false: the next tick applies the targets at once
    double blendTarget = 0.0, blend = 0.0; // 0: the clean stage is heard, 1: the character stage
    double mixTarget = 0.0, mix = 0.0;

    double averageReductionDb = 0.0; // controls the automatic release
    double learnedReductionDb = 0.0; // slow average, which the make-up gain compensates
    double makeupDb = 0.0;
    double makeupAttackCoefficient = 1.0, makeupReleaseCoefficient = 1.0;
    double inputPeak = 0.0;
    LastNotes lastNotes; // recorded even while the compressor is off, for jumpTo()
    Settings lastSettings;

    int sinceTick = 0;      // samples
    std::int64_t clock = 0; // samples since reset(), or a huge value to skip the fade-in
    double fadeDelay = 0.0;

    float gainReductionDb = 0.0f;
    SignalTaps taps;
    bool tapsWanted = false;
    bool tapped = false;
};

} // namespace wrenamp::compressor
