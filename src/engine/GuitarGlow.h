#pragma once

namespace wrenamp
{

/** Detects pick attacks, for a faceplate that glows with the playing. */
class GuitarGlow
{
public:
    void prepare (double sampleRate) noexcept;

    /** Returns the highest ratio of a fast to a slow envelope in the block: 1 for a steady sound, more in an attack. */
    float process (const float* samples, int numSamples) noexcept;

private:
    // Coefficients. The high-pass is at 3 kHz, because only the treble tells an attack from a ringing string.
    float highPass = 0.0f;
    float fastCoefficient = 0.0f;
    float slowCoefficient = 0.0f;

    float previousInput = 0.0f;
    float previousOutput = 0.0f;
    float fastEnvelope = 0.0f;
    float slowEnvelope = 0.0f;
};

} // namespace wrenamp
