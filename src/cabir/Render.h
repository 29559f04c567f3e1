#pragma once

#include "cabir/Cab.h"

#include <functional>

namespace cabir::synth
{

/** Returns the number of threads for a render: one per processor core, at most 4. */
unsigned availableWorkers();

/** Calls the function for each bin from 1 to numBins - 1. The calling thread is one of the `numWorkers` threads that
    share the work. If the function throws, the exception is passed on after all threads have ended. */
void forEachBin (std::size_t numBins, unsigned numWorkers, const std::function<void (std::size_t bin)>&);

/** FFT size for previews, which must render quickly. */
inline constexpr std::size_t previewSize = 8192;

/** Returns the impulse response of a cabinet at Cab::sampleRate. `fftSize` must be a power of two, and is the greatest
    length of the response. Exception: for a cabinet in a room, a size above previewSize is doubled until the response
    fits. The result does not depend on `numWorkers`. */
std::vector<double> render (const Cab&, std::size_t fftSize, unsigned numWorkers = availableWorkers());

} // namespace cabir::synth
