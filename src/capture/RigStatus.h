#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace mossgate::rigplayer
{

/** What the amplifier stage is doing. The chain goes by `mix`, `audible` and `chunksWarmingUp`; the others are there
    for whoever looks for the cause of a gap or a jump in the sound. The audio thread alone writes them, a plain store
    each.
*/
struct RigStatus
{
    std::atomic<float> mix { 0.0f };               // weight of side 1
    std::atomic<bool> audible { false };           // the captures are not faded out
    std::array<std::atomic<int>, 2> models {};     // that the sides hold
    std::array<std::atomic<bool>, 2> idle {};      // not run, because unheard for long
    std::atomic<std::int64_t> silentSamples { 0 }; // how long the input has been silent

    // Chunks of sound so far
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
