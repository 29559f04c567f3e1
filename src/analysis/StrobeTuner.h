#pragma once

#include "analysis/AnalysisRing.h"

#include <array>
#include <complex>
#include <cstddef>
#include <cstdint>

namespace wrenamp::analysis
{

/** Computes the strobe display, whose bands stand still while the string is in tune with the held note. */
class StrobeTuner
{
public:
    struct Harmonic
    {
        bool enabled = false;   // false when it is too high for the sample rate
        double position = 0.0;  // of its band, from 0 to 1
        double driftRate = 0.0; // speed of the band: about 0.25 per second for each cent, at any note
        float weight = 0.0f;    // level relative to the strongest harmonic

    private:
        friend class StrobeTuner;

        void demodulate (double sample, double coefficient, bool exactPhasor) noexcept;
        void advance (double samples) noexcept;
        void clear() noexcept;
        void updateBand (double driftScale, int length, int number) noexcept;

        double phase = 0.0, step = 0.0; // of the demodulator, in cycles
        std::complex<double> phasor { 1.0 }, rotation { 1.0 };
        std::array<std::complex<double>, 4> stages {}; // one-pole low-pass filters in series
        std::complex<double> previous;
        double magnitude = 0.0;
        int settled = 0; // samples since the harmonic became strong enough
        bool valid = false;
        double drift = 0.0; // phase drift during this run(), in cycles of the fundamental
    };

    static constexpr std::array harmonicNumbers { 1, 2, 4 };

    bool strobeShown = false; // set by the owner: the strobe is the selected display
    int heldNote = -1;        // a MIDI note number; -1 is none
    double targetHz = 0.0;    // frequency of that note
    bool running = false;     // a pitch is detected, so the bands move
    std::array<Harmonic, 3> harmonics;

    void prepare (double sampleRate);

    /** Makes the next run() start from the initial state, with the newest samples. */
    void requestReset() noexcept { resetPending = true; }

    /** Call once per tick while the strobe is displayed. `pitchHz` is 0 while no pitch is detected. */
    void run (const AnalysisRing&, AnalysisRing::Scratch&, float pitchHz, float referenceHz, double floorDb);

private:
    /** Noise gate. Powers are means over blocks of 16 samples. */
    struct Gate
    {
        bool isOpen = false;
        bool isWaiting = false; // closed after a decay, until the level rises or stays above the floor for 100 ms
        double fastPower = 0.0, slowPower = 0.0, peakPower = 0.0, quietPower = 0.0;
        int settled = 0;
    };

    void reset() noexcept;
    void holdNote (float pitchHz, float newReferenceHz) noexcept;
    void tune (int note, float newReferenceHz) noexcept;
    void process (const float* samples, std::size_t count) noexcept;
    void updateGate (double power) noexcept;
    void updateBands() noexcept;
    void skip (std::uint64_t numSamples) noexcept;
    void clearBands() noexcept;

    double rate = 0.0;
    double decay = 0.0, fastCoefficient = 0.0, slowCoefficient = 0.0;
    double floorPower = 0.0;
    int waitLength = 0;

    bool resetPending = true;
    float heldReferenceHz = 0.0f;
    double smoothingCoefficient = 0.0;
    int settleLength = 0;

    std::uint64_t readCount = 0; // read position in the ring
    std::uint64_t sampleCount = 0;
    double blockSum = 0.0;
    double peakMagnitude = 0.0;
    Gate gate;
};

} // namespace wrenamp::analysis
