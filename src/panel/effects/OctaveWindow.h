#pragma once

#include <optional>
#include <span>

namespace wrenamp
{

/** The section of the octave's signals that is displayed, in samples. */
struct OctaveWindow
{
    double start = 0.0;
    double length = 0.0;
    double playedHz = 0.0; // 0 if no pitch was found
};

/** Finds two periods of the added octave that always begin at the same phase. Returns nothing if no pitch was found. */
std::optional<OctaveWindow> findOctaveWindow (std::span<const float> added, double sampleRate);

} // namespace wrenamp
