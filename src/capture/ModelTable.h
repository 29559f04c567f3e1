#pragma once

#include "capture/Alignment.h"
#include "dsp/FadingDelay.h"

#include <array>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

/** The corrections that align a capture with the others of its device, and the clean signal with the capture. */
struct ModelMatch
{
    bool invertsCapture = false; // invert the capture itself, which would otherwise cancel its neighbours on the dial

    // For the clean signal
    int delaySamples = 0; // at the host rate
    bool inverted = false;
    std::array<float, 2> allpass { 1.0f, 1.0f }; // first-order coefficients; 1 means no filter
};

/** The corrections for all models of a device, which are numbered consecutively. */
struct ModelTable
{
    int firstModel = 1;
    std::vector<ModelMatch> matches;

    /** Returns nullptr for a model of another device. */
    const ModelMatch* find (int model) const noexcept
    {
        const auto index = model - firstModel;
        return index >= 0 && index < static_cast<int> (matches.size()) ? &matches[static_cast<size_t> (index)]
                                                                       : nullptr;
    }
};

/** Returns the maximum delay of the clean signal in samples: 2048 at 48 kHz. */
int longestMatchDelay (double hostRate);

/** Keeps the delay of the clean signal constant when a device is selected again and its latencies have become relative
    to another reference model. */
class CarriedOffset
{
public:
    void update (const std::string& deviceLabel, const Alignment& alignment);

    /** Returns the samples to be added to the relative latencies, at the reference rate. */
    int get() const { return offset; }

private:
    std::string label;
    Alignment last;
    int offset = 0;
};

/** `carriedOffset` is added to the relative latency of a model without an absolute one, see `CarriedOffset`. */
ModelMatch matchModel (const Alignment& alignment, const std::string& modelName, int carriedOffset, double hostRate);

/** Returns the delay that aligns a capture with the one of the highest latency, 0 to 128 samples at the host rate. */
int alignmentDelay (const Alignment& alignment, const std::string& modelName, double hostRate);

} // namespace mossgate::rigplayer
