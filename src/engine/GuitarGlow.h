#pragma once

namespace wrenamp
{

/** Hears the pick attack, which a faceplate that is lit by the guitar glows with. Off unless the settings say so. */
class GuitarGlow
{
public:
    void prepare (double sampleRate) noexcept;

    /** How far the strongest attack of the block stands out from what was heard before it; 1 for an even sound. */
    float process (const float* samples, int numSamples) noexcept;

private:
    // Only what lies above 3 kHz tells an attack from a ringing string.
    float highPass = 0.0f;
    float fastShare = 0.0f;
    float slowShare = 0.0f;

    float previousInput = 0.0f;
    float previousOutput = 0.0f;
    float fast = 0.0f;
    float slow = 0.0f;
};

} // namespace wrenamp
