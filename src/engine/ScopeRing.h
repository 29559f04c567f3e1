#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>

namespace wrenamp
{

/** Lock-free ring buffer for the newest samples of two signals. The audio thread writes, the interface reads. */
template <std::size_t size>
class ScopeRing
{
public:
    using Trace = std::array<float, size>;

    void beginWrite() noexcept
    {
        sequence.store (sequence.load (std::memory_order_relaxed) + 1, std::memory_order_relaxed);
        std::atomic_thread_fence (std::memory_order_release);
    }

    void push (float first, float second) noexcept
    {
        const auto count = written.load (std::memory_order_relaxed);
        firsts[count % size].store (first, std::memory_order_relaxed);
        seconds[count % size].store (second, std::memory_order_relaxed);
        written.store (count + 1, std::memory_order_relaxed);
    }

    void endWrite() noexcept
    {
        sequence.store (sequence.load (std::memory_order_relaxed) + 1, std::memory_order_release);
    }

    void write (const float* first, const float* second, int numSamples) noexcept
    {
        beginWrite();
        for (int i = 0; i < numSamples; ++i)
            push (first[i], second[i]);
        endWrite();
    }

    /** Copies both signals, oldest sample first. Returns the number of samples written since the start. */
    std::uint64_t read (Trace& first, Trace& second) const noexcept
    {
        std::uint64_t count = 0;

        // Copy again if a block was written meanwhile. After four attempts accept a mixture of old and new samples.
        for (int attempt = 0; attempt < 4; ++attempt)
        {
            const auto before = sequence.load (std::memory_order_acquire);
            count = written.load (std::memory_order_relaxed);

            for (std::size_t i = 0; i < size; ++i)
            {
                first[i] = firsts[(count + i) % size].load (std::memory_order_relaxed);
                second[i] = seconds[(count + i) % size].load (std::memory_order_relaxed);
            }

            std::atomic_thread_fence (std::memory_order_acquire);
            if (before % 2 == 0 && sequence.load (std::memory_order_relaxed) == before)
                break;
        }

        return count;
    }

private:
    static_assert ((size & (size - 1)) == 0,
                   "the size must be a power of two, or an overflow of the sample count would break the order");

    std::array<std::atomic<float>, size> firsts {};
    std::array<std::atomic<float>, size> seconds {};
    std::atomic<std::uint64_t> written { 0 };
    std::atomic<std::uint32_t> sequence { 0 }; // odd during a write
};

/** The input and output of the amplifier. */
using TransferScope = ScopeRing<2048>;

} // namespace wrenamp
