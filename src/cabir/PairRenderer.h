#pragma once

#include "cabir/Cab.h"

namespace cabir::synth
{

/** The two microphones of a design and how they are mixed. */
struct Pair
{
    Shot a {};
    Shot b {};
    double blend = 0.0;  // weight of b in the mix; at 0 only a is rendered
    bool align = true;   // remove the delay of each microphone, so that both responses start together
    bool invert = false; // invert the polarity of b
    double shiftS = 0.0; // delay of b, or of a when negative
};

struct PairMix
{
    std::vector<float> mix;
    std::vector<float> a; // contribution of each microphone to the mix; empty when only one is rendered
    std::vector<float> b;
};

/** Renders cabinets and caches the last response of each microphone: when one microphone changes, only that one is
    rendered again, and when the mix changes, none. Not thread-safe. */
class PairRenderer
{
public:
    /** Returns the mixed response, normalised to a peak of 0.5. For `fftSize` see render(). */
    PairMix mixed (const Sections&, std::string_view box, const Pair&, std::size_t fftSize);

private:
    /** Key of the cache: everything that a response depends on. */
    struct Key
    {
        const Sections* sections = nullptr;
        std::string box;
        Shot shot;
        double arrivalS = 0.0;
        std::size_t fftSize = 0;

        bool operator== (const Key&) const = default;
    };

    struct Slot
    {
        Key key;
        std::vector<double> response;
    };

    const std::vector<double>& renderCached (Slot&, const Key&, const Cab&);

    Slot slotA, slotB;
};

} // namespace cabir::synth
