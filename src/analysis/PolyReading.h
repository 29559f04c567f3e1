#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

namespace wrenamp::analysis
{

constexpr int mostStrings = 6;

enum class ReadingState : std::uint8_t
{
    None,        // the string was not found
    Ambiguous,   // it may be ringing, but another string masks it
    Measured,    // within a semitone of its target
    MeasuredFar, // further away
};

struct StringReading
{
    ReadingState state = ReadingState::None;
    float cents = 0.0f; // from the target
    float frequencyHz = 0.0f;
    float targetHz = 0.0f;
    float sigmaCents = 0.0f; // standard deviation of the measurement
    float levelDb = -200.0f;

    bool isMeasured() const noexcept { return state == ReadingState::Measured || state == ReadingState::MeasuredFar; }
};

/** Result of one measurement, with a reading for every string of the tuning. */
struct PolyReading
{
    int stringCount = 0;
    std::array<StringReading, mostStrings> readings {}; // in the tuning's order
    float durationMs = 0.0f;                            // length of the segment; 0 before the first measurement
    double endSeconds = 0.0;                            // end of the segment, in seconds since the reset
    int attack = 0;                                     // number of plucks detected up to then
    bool singleString = false;

    auto numMeasured() const noexcept { return std::ranges::count_if (readings, &StringReading::isMeasured); }
};

} // namespace wrenamp::analysis
