#pragma once

#include <juce_core/juce_core.h>

#include <array>

namespace wrenamp
{

/** The ratios that the player can select. */
inline constexpr std::array compRatios { 1.5f, 2.0f, 3.0f, 4.0f, 5.0f, 7.0f, 10.0f };

/** Returns a ratio as text, such as "4:1". */
juce::String compRatioText (float ratio);

/** The lowest level in the compressor's displays. */
inline constexpr float lowestCompDb = -48.0f;

/** Returns the output level for a steady input level. `character` is an index into compCharacterNames. */
float compTransferDb (int character, float inputDb, float thresholdDb, float ratio);

} // namespace wrenamp
