#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <vector>

namespace wrenamp::gate
{

struct Settings
{
    float hysteresisDb = 6.0f; // the gate closes this far below the threshold that opens it
    float attackMs = 0.5f;     // detector
    float releaseMs = 20.0f;   // detector
    float holdMs = 40.0f;
    float openMs = 0.3f;
    float closeMs = 100.0f;
    float floorDb = -90.0f;    // gain of the closed gate
    float fadeMs = 25.0f;      // when the gate is switched on or off
    float sidechainHz = 75.0f; // corner of the high-pass in front of the detector
    float inputClamp = 16.0f;  // the detector clips larger samples
    int stereoRms = 0;         // two channels: 0 takes the louder one, 1 their root mean square
};

/** Mutes the instrument between notes. Does not change the signal itself, but writes a gain curve, which the caller
    applies either directly or behind the amplifier. */
class NoiseGate
{
public:
    /** Starts with a closed gate, which is switched on or off by `enabled` without a fade. */
    [[nodiscard]] bool prepare (double sampleRate, int numChannels, int maximumSamples, bool enabled);

    /** Keeps the state of the gate. The envelope of the detector restarts from 0. */
    void configure (const Settings& newSettings) noexcept;

    /** Detects the level of the first two channels. Ignores blocks with more samples or channels than prepared, and
        keeps the old gain curve: check its length before you use it. With 0 channels the input counts as silence, and
        the curve is empty. */
    void
    process (const float* const* channels, int numChannels, int numSamples, bool enabled, float thresholdDb) noexcept;

    /** Closes the gate and clears the detector. */
    void reset() noexcept;

    /** One gain for every sample of the last block. */
    [[nodiscard]] std::span<const float> getGainCurve() const noexcept
    {
        return { gainBuffer.data(), static_cast<size_t> (validGains) };
    }

    /** The gain at the end of the last block, for the meter. */
    [[nodiscard]] float getLastGain() const noexcept { return lastGain; }

private:
    struct Thresholds
    {
        float open, close;
    };

    struct State
    {
        float envelope = 0.0f;
        float gateGain = 0.0f; // from floorGain to 1
        float fade = 0.0f;     // 0: switched off, 1: switched on
        int holdLeft = 0;
        bool open = false;

        bool operator== (const State&) const = default;
        [[nodiscard]] float outputGain() const noexcept { return (gateGain - 1.0f) * fade + 1.0f; }
    };

    struct HighPass
    {
        float lastInput = 0.0f, lastOutput = 0.0f;
    };

    [[nodiscard]] Thresholds thresholdsFor (float thresholdDb) const noexcept;
    void setChannelsInUse (int numChannels) noexcept;
    [[nodiscard]] float detect (HighPass& highPass, float sample) const noexcept;
    void advance (State& gate, float level, Thresholds thresholds, bool enabled) const noexcept;
    void advanceSilent (int numSamples, Thresholds thresholds, bool enabled) noexcept;

    Settings settings;
    double rate = 48000.0;
    int maximumChannels = 0;
    bool prepared = false;
    std::vector<float> gainBuffer;
    int validGains = 0;

    float highPassCoefficient = 0.0f, attackCoefficient = 0.0f, releaseCoefficient = 0.0f;
    float floorGain = 0.0f, openingStep = 1.0f, closingFactor = 0.0f, fadeStep = 1.0f;
    int holdSamples = 0;

    std::array<HighPass, 2> highPasses;
    int channelsInUse = 0;
    State state;
    float lastGain = 1.0f;
};

} // namespace wrenamp::gate
