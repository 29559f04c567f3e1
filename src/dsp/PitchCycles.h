#pragma once

#include "dsp/StateVariableFilter.h"

#include <algorithm>
#include <array>
#include <optional>

namespace wrenamp::octave
{

/** Detects the cycles of a single low note and generates a square wave one octave below, which changes its sign once
    per cycle. */
class PitchCycles
{
public:
    struct Voice
    {
        float square = 0.0f;         // as loud as the note
        float previousSquare = 0.0f; // value of the square wave in its previous half-wave
        float presence = 0.0f;       // 0 to 1: fades in once the note is certain
        bool sounding = false;
    };

    void prepare (double sampleRate) noexcept;

    /** Notes below this level are ignored. */
    void setThreshold (double db) noexcept;

    void reset() noexcept;

    [[nodiscard]] Voice process (float input) noexcept;

    /** Returns whether a note is being tracked with certainty. */
    [[nodiscard]] bool isLocked() const noexcept;

private:
    /** Detects large positive and negative swings of the unfiltered input. Until the note is certain, a cycle only
        counts if the input has such swings too. */
    struct Swings
    {
        float average = 0.0f;
        float peak = 0.0f;
        int sign = 0;                  // of the last swing
        bool up = false, down = false; // detected, but not yet used for a cycle
    };

    /** Peak level of at least half a cycle of the lowest note. */
    struct CyclePeak
    {
        float running = 0.0f, latched = 0.0f;
        int position = 0;

        [[nodiscard]] float largest() const noexcept { return std::max (running, latched); }
    };

    /** The note that is being tracked. It ends when no new cycle follows for too long. */
    struct Note
    {
        enum Certainty
        {
            none,
            oneCycle,
            certain
        };
        Certainty certainty = none;
        int troughs = 0; // counted up to 2; these two must also occur in the unfiltered input
        std::array<int, 3> periods {};
    };

    void trackSwings (float input) noexcept;
    void updateGate (float level) noexcept;
    void trackPeaks (float level) noexcept;
    void updateTimeouts (float level) noexcept;
    void findTrough (float minimumPeak) noexcept;
    /** If a cycle has started since the last sample, returns how long ago, as a fraction of a sample. */
    [[nodiscard]] std::optional<float> findCycle (float minimumPeak) noexcept;
    void measurePeriod() noexcept;

    // Derived from the rate
    dsp::SvfCoefficients highPass, lowPass;
    float attack = 0.0f, release = 0.0f;
    float waveCoefficient = 1.0f, wavePeakDecay = 0.0f, averageCoefficient = 1.0f, swingPeakDecay = 0.0f;
    float amplitudeCoefficient = 1.0f, lostAmplitudeCoefficient = 1.0f;
    int holdSamples = 1, fadeSamples = 1;
    int shortestPeriod = 100, longestPeriod = 2182;

    float threshold = 0.00316f;

    dsp::SvfState<float> highPassState, lowPassState;
    Swings swings;
    float envelope = 0.0f;
    bool gateOpen = false;
    int holdLeft = 0;

    float wave = 0.0f, lastWave = 0.0f; // filtered input, mostly the fundamental
    float crest = 0.0f, trough = 0.0f;  // its positive and negative peak level
    bool aboveZero = false, troughSeen = false;
    CyclePeak cyclePeak;

    Note note;
    int sinceCycle = 0;
    int noteTimeout = 0;  // samples without a new cycle until the note is over
    int voiceTimeout = 0; // samples without a new cycle until the note is no longer certain

    float sign = -1.0f;
    float loudest = 0.0f;        // in this cycle so far
    float cycleAmplitude = 0.0f; // of the last whole cycle
    float amplitude = 0.0f;      // cycleAmplitude, smoothed
    int fade = 0;
};

} // namespace wrenamp::octave
