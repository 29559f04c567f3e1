#pragma once

#include "dsp/StateVariableFilter.h"

#include <algorithm>
#include <array>
#include <optional>

namespace wrenamp::octave
{

/** Finds the cycles of a single low note, and turns over once in each: a square wave an octave below. */
class PitchCycles
{
public:
    struct Voice
    {
        float square = 0.0f;   // as loud as the note
        float before = 0.0f;   // where the square stood in the half-wave before
        float presence = 0.0f; // 0 to 1: fades in once the note is certain
        bool sounding = false;
    };

    void prepare (double sampleRate) noexcept;

    /** Notes below this level are left alone. */
    void setThreshold (double db) noexcept;

    void reset() noexcept;

    [[nodiscard]] Voice process (float input) noexcept;

    /** The note is certain at the moment. */
    [[nodiscard]] bool isLocked() const noexcept;

private:
    /** Sees the unfiltered note swing to both sides. Until the note is certain, no cycle counts without that. */
    struct Swings
    {
        float average = 0.0f;
        float peak = 0.0f;
        int side = 0;
        bool up = false, down = false; // seen, and not used yet
    };

    /** The largest level of at least half a cycle, however low the note. */
    struct CyclePeak
    {
        float running = 0.0f, latched = 0.0f;
        int position = 0;

        [[nodiscard]] float largest() const noexcept { return std::max (running, latched); }
    };

    /** What is known about the note; a pause that is too long ends it. */
    struct Note
    {
        enum Certainty
        {
            none,
            oneCycle,
            certain
        };
        Certainty certainty = none;
        int troughs = 0; // the first two must be seen in the unfiltered note as well
        std::array<int, 3> periods {};
    };

    void followSwings (float input) noexcept;
    void followGate (float level) noexcept;
    void followPeaks (float level) noexcept;
    void followTime (float level) noexcept;
    void followTroughs (float lowest) noexcept;
    /** At the start of a cycle: how long ago it was, in samples from 0 to 1. */
    [[nodiscard]] std::optional<float> findCycle (float lowest) noexcept;
    void measurePeriod() noexcept;

    // Derived from the rate
    dsp::SvfCoefficients highPass, lowPass;
    float attack = 0.0f, release = 0.0f;
    float waveShare = 1.0f, wavePeakDecay = 0.0f, averageShare = 1.0f, swingPeakDecay = 0.0f;
    float amplitudeShare = 1.0f, lostAmplitudeShare = 1.0f;
    int holdSamples = 1, fadeSamples = 1;
    int shortestPeriod = 100, longestPeriod = 2182;

    float threshold = 0.00316f;

    dsp::SvfState<float> highPassState, lowPassState;
    Swings swings;
    float envelope = 0.0f;
    bool gateOpen = false;
    int holdLeft = 0;

    float wave = 0.0f, lastWave = 0.0f; // little more than the fundamental
    float crest = 0.0f, trough = 0.0f;  // how far it goes to each side
    bool aboveZero = false, troughSeen = false;
    CyclePeak cyclePeak;

    Note note;
    int sinceCycle = 0;
    int noteEnds = 0;  // samples after a cycle at which the note is over
    int voiceEnds = 0; // and at which it is no longer certain

    float sign = -1.0f;
    float loudest = 0.0f;        // in this cycle so far
    float cycleAmplitude = 0.0f; // of the last whole cycle
    float amplitude = 0.0f;      // the same, without its steps
    int fade = 0;
};

} // namespace wrenamp::octave
