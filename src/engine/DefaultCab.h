#pragma once

#include "cabir/State.h"
#include "engine/Product.h"

#include <optional>

namespace wrenamp
{

/** Replaces the user's own response in a state by the edition's default cabinet design, and returns that design, which
    the caller has to render. Returns nullopt and leaves the state alone when the edition has no valid design. */
[[nodiscard]] std::optional<cabir::State> applyDefaultCabDesign (juce::ValueTree state, const Product&);

} // namespace wrenamp
