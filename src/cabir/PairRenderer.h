#pragma once

#include "cabir/Cab.h"

namespace cabir::synth
{

/** The two microphones of a design and how they are mixed. */
struct Pair
{
    Shot a {};
    Shot b {};
    double blend = 0.0;  // share of b; at 0 only a is rendered
    bool align = true;   // both start at their own first sound
    bool invert = false; // b's polarity
    double shiftS = 0.0; // later b, or later a when negative
};

struct PairMix
{
    std::vector<float> mix;
    std::vector<float> a; // what each microphone adds; empty for a single one
    std::vector<float> b;
};

/**
 * Renders cabinets and remembers the last response of each microphone, so that a change of the mix renders nothing and
 * a change of one microphone only that one. For one thread at a time.
 */
class PairRenderer
{
public:
    /** The transform's size counts as it does for `render`. */
    PairMix mixed (const Sections&, std::string_view box, const Pair&, std::size_t fftSize);

private:
    /** Everything that a response depends on. */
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
