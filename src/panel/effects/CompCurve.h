#pragma once

#include <juce_core/juce_core.h>

#include <array>

namespace wrenamp
{

/** The ratios that the player chooses from. */
inline constexpr std::array compRatios { 1.5f, 2.0f, 3.0f, 4.0f, 5.0f, 7.0f, 10.0f };

/** As in "4:1". */
juce::String compRatioText (float ratio);

/** The foot of the compressor's pictures. */
inline constexpr float lowestCompDb = -48.0f;

/** What the compressor makes of a steady level, for a position in compCharacterNames. */
float compTransferDb (int character, float inputDb, float thresholdDb, float ratio);

} // namespace wrenamp
