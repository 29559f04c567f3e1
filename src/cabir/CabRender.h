#pragma once

#include "cabir/PairRenderer.h"
#include "cabir/State.h"

#include <juce_core/juce_core.h>

#include <memory>
#include <vector>

namespace wrenamp
{

/** What each microphone adds to a rendered cabinet. */
struct CabParts
{
    std::vector<float> a;
    std::vector<float> b;
};

/** A rendered cabinet. */
struct CabJobRefs
{
    std::shared_ptr<const juce::MemoryBlock> wav; // mono, 24 bit, 48 kHz
    std::shared_ptr<const CabParts> parts;        // null for a single microphone
};

/**
 * Renders a design. The renderer keeps the last response of each microphone, so only what changed is computed again;
 * one thread at a time may use it. A fast render computes at most half as many frequencies.
 * Throws when memory or threads run out.
 */
CabJobRefs renderCabIr (cabir::synth::PairRenderer&, const cabir::State&, bool fast);

} // namespace wrenamp
