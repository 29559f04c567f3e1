#pragma once

#include "cabir/State.h"

#include <cstddef>
#include <optional>

namespace cabir
{

/** The design as text; empty when it holds a number or text that cannot be written. */
std::string toToml (const State&);

/**
 * Reads a design's text. Numbers come back in the written precision. Whether the cabinet and its parts exist is not
 * checked here: see presets::fromToml.
 */
std::optional<State> parseToml (const char* text, std::size_t length);

} // namespace cabir
