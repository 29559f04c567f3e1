#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace mossgate::rigplayer
{

/** The state and statistics of the amplifier stage. The signal chain uses `mix`, `audible` and `chunksWarmingUp`; the
    other values help to find the cause of gaps and clicks. Only the audio thread writes them, so that plain stores are
    enough. */
struct RigStatus
{
    std::atomic<float> mix { 0.0f };               // weight of side 1
    std::atomic<bool> audible { false };           // the output is not faded out
    std::array<std::atomic<int>, 2> models {};     // on the two sides
    std::array<std::atomic<bool>, 2> idle {};      // not processed, because inaudible for some time
    std::atomic<std::int64_t> silentSamples { 0 }; // how long the input has been silent

    // Numbers of chunks processed so far
    std::array<std::atomic<std::uint64_t>, 2> chunksRun {};
    std::atomic<std::uint64_t> chunksBothRun { 0 };
    std::atomic<std::uint64_t> chunksWarmingUp { 0 };
    std::array<std::atomic<std::uint64_t>, 2> chunksIdle {};
    std::atomic<std::uint64_t> mixJumps { 0 }; // chunks whose mix moved by more than 0.02
    std::atomic<float> largestMixJump { 0.0f };

    static void count (std::atomic<std::uint64_t>& chunks) noexcept
    {
        chunks.store (chunks.load (std::memory_order_relaxed) + 1, std::memory_order_relaxed);
    }
};

} // namespace mossgate::rigplayer
