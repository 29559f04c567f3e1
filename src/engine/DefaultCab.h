#pragma once

#include "cabir/State.h"
#include "engine/Product.h"

#include <optional>

namespace wrenamp
{

/** Gives a parameter state the edition's default cabinet in place of the user's own response. The design returned is
    still to be rendered; none when the edition has no sound design, and then the state is as it was. */
[[nodiscard]] std::optional<cabir::State> applyDefaultCabDesign (juce::ValueTree state, const Product&);

} // namespace wrenamp
