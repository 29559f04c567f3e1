#pragma once

#include "cabir/PairRenderer.h"
#include "cabir/State.h"

#include <juce_core/juce_core.h>

#include <memory>
#include <vector>

namespace wrenamp
{

/** The contribution of each microphone to a rendered impulse response. */
struct CabParts
{
    std::vector<float> a;
    std::vector<float> b;
};

/** The rendered impulse response of a cabinet. */
struct CabJobRefs
{
    std::shared_ptr<const juce::MemoryBlock> wav; // mono, 24 bit, 48 kHz
    std::shared_ptr<const CabParts> parts;        // null for a single microphone
};

/** Renders the impulse response of a design. The renderer caches the response of each microphone and renders it again
    only after a change; it is not thread-safe. A fast render uses half the FFT size or less. Throws when there is not
    enough memory or no thread can be started. */
CabJobRefs renderCabIr (cabir::synth::PairRenderer&, const cabir::State&, bool fast);

} // namespace wrenamp
