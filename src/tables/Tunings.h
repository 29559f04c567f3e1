#pragma once

#include <array>
#include <span>

namespace wrenamp
{

/** The open strings of an instrument, lowest first. */
struct Tuning
{
    const char* key; // what settings.json stores
    const char* label;
    const char* menuName;
    const char* shortName;
    int stringCount;
    std::array<int, 6> notes; // MIDI note numbers; slots beyond the string count hold 0
};

inline constexpr std::array<Tuning, 9> tunings { {
    { "guitar", "Guitar standard", "Standard", "STANDARD", 6, { 40, 45, 50, 55, 59, 64 } },
    { "guitar-drop-d", "Guitar drop D", "Drop D", "DROP D", 6, { 38, 45, 50, 55, 59, 64 } },
    { "guitar-half-down", "Guitar half step down", "Half step down", "HALF DOWN", 6, { 39, 44, 49, 54, 58, 63 } },
    { "guitar-whole-down", "Guitar whole step down", "Whole step down", "WHOLE DOWN", 6, { 38, 43, 48, 53, 57, 62 } },
    { "bass-4", "Bass 4 strings", "4 strings", "4 STR", 4, { 28, 33, 38, 43 } },
    { "bass-5", "Bass 5 strings", "5 strings", "5 STR", 5, { 23, 28, 33, 38, 43 } },
    { "bass-6", "Bass 6 strings", "6 strings", "6 STR", 6, { 23, 28, 33, 38, 43, 48 } },
    { "bass-drop-d", "Bass drop D", "Drop D", "DROP D", 4, { 26, 33, 38, 43 } },
    { "bass-half-down", "Bass half step down", "Half step down", "HALF DOWN", 4, { 27, 32, 37, 42 } },
} };

inline std::span<const Tuning> tuningsFor (bool isBass)
{
    constexpr std::size_t firstForBass = 4;
    const std::span all (tunings);
    return isBass ? all.subspan (firstForBass) : all.first (firstForBass);
}

/** The choices in dB for the level below which the tuner ignores the input. */
inline constexpr std::array tunerFloors { -80, -70, -60, -50 };

} // namespace wrenamp
