#pragma once

#include "engine/InputMixer.h"

#include <juce_core/juce_core.h>

#include <cstdint>
#include <optional>

namespace wrenamp::standaloneInputs
{

/** Which of a device's inputs play, counted from 0. */
struct InputPick
{
    using Mode = InputMixer::Mode;

    Mode mode = Mode::Single;
    int first = 0;
    int second = 0; // 0 for a single input

    bool operator== (const InputPick&) const = default;
};

/** Bit i is set when input i is switched on. */
using InputMask = std::uint64_t;

inline constexpr int maxInputs = InputMixer::maxInputs;

inline bool isActive (InputMask active, int input) noexcept
{
    return input >= 0 && input < maxInputs && ((active >> input) & 1) != 0;
}

/** The n-th active input, or -1. */
int activeInput (InputMask active, int n) noexcept;

/** The text that the settings keep: "3", "1+2" or "1/2", counted from 1. */
juce::String toText (const InputPick&);
std::optional<InputPick> parsePick (const juce::String&);

/** What a device that was never seen before starts with. The choice is a position in inputChannelKeys. */
InputPick defaultMonoPick (InputMask active, int inputChoice) noexcept;
InputPick defaultStereoPick (InputMask active) noexcept;

/** The pick itself while its inputs are on, else the nearest thing that sounds. */
InputPick playable (const InputPick&, InputMask active) noexcept;

} // namespace wrenamp::standaloneInputs
