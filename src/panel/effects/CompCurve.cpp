#include "panel/effects/CompCurve.h"

#include "dsp/Compressor.h"
#include "kit/ValueText.h"

#include <algorithm>
#include <cmath>

namespace wrenamp
{
namespace
{

constexpr float halfKneeDb = 4.0f;

/** Gain of a feed-forward compressor with a soft knee, 8 dB wide. `overDb` is the input level above the threshold. */
float feedForwardGain (float overDb, float ratio)
{
    const auto aboveKneeStart = std::max (overDb + halfKneeDb, 0.0f);
    const auto compressedDb = overDb < halfKneeDb ? aboveKneeStart * aboveKneeStart / (4.0f * halfKneeDb) : overDb;
    return -(1.0f - 1.0f / ratio) * compressedDb;
}

/** Gain of a feedback compressor, which measures its own output: the knee widens with the ratio. */
float feedbackGain (float overDb, float ratio)
{
    if (overDb <= -halfKneeDb || ratio <= 1.0f)
        return 0.0f;
    if (overDb >= halfKneeDb * ratio)
        return overDb / ratio - overDb;
    const auto bend = (ratio - 1.0f) / (4.0f * halfKneeDb);
    const auto output = (std::sqrt (4.0f * bend * (overDb + halfKneeDb) + 1.0f) - 1.0f) / (2.0f * bend) - halfKneeDb;
    return output - overDb;
}

} // namespace

juce::String compRatioText (float ratio)
{
    const auto whole = std::abs (ratio - std::round (ratio)) < 0.01f;
    return (whole ? wholeText (ratio) : juce::String (ratio, 1)) + ":1";
}

float compTransferDb (int character, float inputDb, float thresholdDb, float ratio)
{
    using compressor::Character;
    const auto feedsBack =
        character == static_cast<int> (Character::opto) || character >= static_cast<int> (Character::squash);
    const auto overDb = inputDb - thresholdDb;
    const auto gain = (feedsBack ? feedbackGain : feedForwardGain) (overDb, std::max (ratio, 1.0f));
    return inputDb + (std::isfinite (gain) ? std::clamp (gain, -60.0f, 0.0f) : 0.0f);
}

} // namespace wrenamp
