#pragma once

#include "cabir/Cab.h"

#include <functional>

namespace cabir::synth
{

/** The threads that a render is worth on this machine. */
unsigned availableWorkers();

/**
 * Calls the function for every bin from 1 on, split over the workers, the calling thread among them. Throws what a
 * worker has thrown, once all have ended.
 */
void forEachBin (std::size_t numBins, unsigned numWorkers, const std::function<void (std::size_t bin)>&);

/** The transform of a preview, which has to come quickly. */
inline constexpr std::size_t previewSize = 8192;

/**
 * The impulse response of a cabinet at its sample rate. The size of the transform is a power of two and limits the
 * length; above that of a preview it grows instead, where the tail of a room needs it. The number of workers changes
 * nothing in the result.
 */
std::vector<double> render (const Cab&, std::size_t fftSize, unsigned numWorkers = availableWorkers());

} // namespace cabir::synth
