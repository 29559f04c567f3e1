#pragma once

#include "capture/Alignment.h"
#include "dsp/FadingDelay.h"

#include <array>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

/** How a capture is brought in line with the others of its device, and the clean signal with it. */
struct ModelMatch
{
    bool turned = false; // the capture itself is turned over, or it would cancel its neighbours on the dial

    // For the clean signal
    int delaySamples = 0; // at the host rate
    bool inverted = false;
    std::array<float, 2> allpass { 1.0f, 1.0f }; // first-order coefficients; 1 is no filter
};

/** One entry for each model of a device, whose numbers follow each other. */
struct ModelTable
{
    int firstModel = 1;
    std::vector<ModelMatch> matches;

    /** Null for the model of another device. */
    const ModelMatch* find (int model) const noexcept
    {
        const auto index = model - firstModel;
        return index >= 0 && index < static_cast<int> (matches.size()) ? &matches[static_cast<size_t> (index)]
                                                                       : nullptr;
    }
};

/** The longest delay of a clean signal: 2048 samples at 48 kHz. */
int longestMatchDelay (double hostRate);

/** Latencies that are only known against a reference model keep their place in time when another scan of the same
   device names another reference.
*/
class CarriedOffset
{
public:
    void accept (const std::string& deviceLabel, const Alignment& alignment);

    /** What is to be added to the relative latencies, in samples at the reference rate. */
    int get() const { return offset; }

private:
    std::string label;
    Alignment last;
    int offset = 0;
};

/** `carriedOffset` is added to latencies that are only known against the reference model. */
ModelMatch matchModel (const Alignment& alignment, const std::string& modelName, int carriedOffset, double hostRate);

/** How long a capture waits for the latest one of its device, 0 to 128 samples at the host rate. */
int alignmentDelay (const Alignment& alignment, const std::string& modelName, double hostRate);

} // namespace mossgate::rigplayer
