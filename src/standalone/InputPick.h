#pragma once

#include "engine/InputMixer.h"

#include <juce_core/juce_core.h>

#include <cstdint>
#include <optional>

namespace wrenamp::standaloneInputs
{

/** The player's choice among the inputs of a device, which are numbered from 0. */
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

/** Returns the n-th active input, counted from 0, or -1. */
int activeInput (InputMask active, int n) noexcept;

/** The text form that is stored in the settings, with inputs numbered from 1: "3" is a single input, "1+2" the sum of
    two, and "1/2" a stereo pair. */
juce::String toText (const InputPick&);
std::optional<InputPick> parsePick (const juce::String&);

/** Return the pick for a device that is used for the first time. `inputChoice` is an index into inputChannelKeys. */
InputPick defaultMonoPick (InputMask active, int inputChoice) noexcept;
InputPick defaultStereoPick (InputMask active) noexcept;

/** Returns the pick if its inputs are active, and otherwise the most similar pick among the active inputs. */
InputPick closestActivePick (const InputPick&, InputMask active) noexcept;

} // namespace wrenamp::standaloneInputs
