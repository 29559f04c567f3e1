#pragma once

#include "cabir/State.h"

#include <cstddef>
#include <optional>

namespace cabir
{

/** Returns the design as TOML. Returns an empty string when a value cannot be written, such as NaN or invalid UTF-8. */
std::string toToml (const State&);

/** Parses a design. Numbers have the precision in which toToml() writes them. Does not check whether the cabinet and
    the microphones exist: presets::fromToml() does. */
std::optional<State> parseToml (const char* text, std::size_t length);

} // namespace cabir
