#pragma once

namespace wrenamp
{

/** Frequency response of the envelope filter for its settings at one moment. */
struct FilterResponse
{
    double sampleRate = 48000.0;
    double cutoffHz = 150.0;
    double resonance = 4.0;
    double wet = 1.0; // 0 to 1
    bool bandPass = false;
    bool keepLows = true; // frequencies below keepHz bypass the filter
    double keepHz = 150.0;

    double levelDb (double hz) const;
};

} // namespace wrenamp
