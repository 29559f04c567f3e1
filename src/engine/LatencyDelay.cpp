#include "engine/LatencyDelay.h"

#include <algorithm>
#include <utility>

namespace wrenamp
{

void LatencyDelay::prepare (int newLongest)
{
    const auto size = std::max (newLongest, 1);
    for (auto& lane : history)
        lane.assign (static_cast<std::size_t> (size), 0.0f);

    position = 0;
    longest.store (size, std::memory_order_relaxed);
    pending.store (0, std::memory_order_relaxed);
    fellShort.store (false, std::memory_order_relaxed);
}

void LatencyDelay::reset() noexcept
{
    for (auto& lane : history)
        std::fill (lane.begin(), lane.end(), 0.0f);
}

void LatencyDelay::lengthen (int newLongest)
{
    if (newLongest <= getLongest() || pending.load (std::memory_order_acquire) != 0)
        return;

    for (auto& lane : spare)
        lane.assign (static_cast<std::size_t> (newLongest), 0.0f);
    pending.store (newLongest, std::memory_order_release);
}

void LatencyDelay::adopt() noexcept
{
    const auto size = pending.load (std::memory_order_acquire);
    if (size == 0)
        return;

    for (std::size_t i = 0; i < history.size(); ++i)
    {
        auto& lane = history[i];
        std::rotate_copy (lane.begin(),
                          lane.begin() + position,
                          lane.end(),
                          spare[i].end() - static_cast<std::ptrdiff_t> (lane.size()));
        std::swap (lane, spare[i]);
    }

    position = 0;
    longest.store (size, std::memory_order_relaxed);
    pending.store (0, std::memory_order_release);
}

void LatencyDelay::process (
    const float* const* inputs, float* const* outputs, int numLanes, int numSamples, int delay) noexcept
{
    adopt();

    const auto size = getLongest();
    if (delay > size)
        fellShort.store (true, std::memory_order_relaxed);
    delay = std::clamp (delay, 0, size);

    const auto laneCount = static_cast<int> (history.size());
    auto end = position;

    for (int i = 0; i < laneCount; ++i)
    {
        // A lane that is not played remembers silence, or it would come back with an old sound.
        const auto* input = i < numLanes ? inputs[i] : nullptr;
        auto* output = i < numLanes && outputs != nullptr ? outputs[i] : nullptr;
        auto* ring = history[static_cast<std::size_t> (i)].data();
        auto write = position;
        auto read = position + size - delay;
        if (read >= size)
            read -= size;

        for (int sample = 0; sample < numSamples; ++sample)
        {
            const auto incoming = input != nullptr ? input[sample] : 0.0f;
            if (output != nullptr)
                output[sample] = delay > 0 ? ring[read] : incoming;
            ring[write] = incoming;
            if (++write == size)
                write = 0;
            if (++read == size)
                read = 0;
        }
        end = write;
    }

    position = end;

    if (outputs != nullptr)
        for (int i = laneCount; i < numLanes; ++i)
            if (outputs[i] != inputs[i])
                std::copy_n (inputs[i], numSamples, outputs[i]);
}

} // namespace wrenamp
