#pragma once

#include <optional>
#include <span>

namespace wrenamp
{

/** The stretch of the octave's signals that makes a steady picture, in samples. */
struct OctaveWindow
{
    double start = 0.0;
    double length = 0.0;
    double playedHz = 0.0; // 0: no pitch is known
};

/** Two periods of the added octave around the same place of its wave; nothing without a pitch. */
std::optional<OctaveWindow> findOctaveWindow (std::span<const float> added, double sampleRate);

} // namespace wrenamp
