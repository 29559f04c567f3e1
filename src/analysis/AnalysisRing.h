#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstddef>
#include <cstdint>

namespace wrenamp::analysis
{

/** Lock-free ring buffer that passes the guitar signal from the audio thread to the tuner on the message thread.
    Non-finite samples are stored as 0. */
class AnalysisRing
{
public:
    static constexpr std::size_t size = 32768;
    /** Maximum number of samples that one call of takeNew() returns. The rest of the ring is headroom for samples that
        the audio thread writes during the call. */
    static constexpr std::size_t longestTake = 24576;

    using Snapshot = std::array<float, size>;
    using Scratch = std::array<float, longestTake>;

    struct Taken
    {
        const float* samples; // points into the scratch buffer
        std::size_t count;
        std::uint64_t skipped; // unread samples before these that were dropped
    };

    void write (const float* newest, int numSamples) noexcept
    {
        const auto count = static_cast<std::uint64_t> (std::max (numSamples, 0));
        const auto start = published.load (std::memory_order_relaxed);

        // Announce the range first: a reader that sees any of the new samples then also sees the new `reserved`.
        reserved.store (start + count, std::memory_order_relaxed);
        std::atomic_thread_fence (std::memory_order_release);

        for (auto i = count - std::min<std::uint64_t> (count, size); i < count; ++i)
            samples[(start + i) % size].store (std::isfinite (newest[i]) ? newest[i] : 0.0f, std::memory_order_relaxed);

        published.store (start + count, std::memory_order_release);
    }

    /** Returns the total number of samples written so far. */
    std::uint64_t written() const noexcept { return published.load (std::memory_order_acquire); }

    /** Copies the whole ring, oldest sample first. May include part of a block that is being written. */
    void copy (Snapshot& snapshot) const noexcept
    {
        const auto oldest = written();
        for (std::size_t i = 0; i < size; ++i)
            snapshot[i] = sampleAt (oldest + i);
    }

    /** Copies the samples written since position `readCount` to `scratch`, but only the latest longestTake if there are
        more. Moves `readCount` to the end. */
    Taken takeNew (std::uint64_t& readCount, Scratch& scratch) const noexcept
    {
        const auto end = written();
        const auto first = end - std::min<std::uint64_t> (end - readCount, longestTake);
        const auto count = static_cast<std::size_t> (end - first);

        for (std::size_t i = 0; i < count; ++i)
            scratch[i] = sampleAt (first + i);

        std::atomic_thread_fence (std::memory_order_acquire);
        // Drop the samples that the audio thread may have overwritten during the copy.
        const auto writing = reserved.load (std::memory_order_relaxed);
        const auto overwritten = static_cast<std::size_t> (
            std::min<std::uint64_t> (writing > first + size ? writing - first - size : 0, count));

        const auto skipped = first - readCount + overwritten;
        readCount = end;
        return { scratch.data() + overwritten, count - overwritten, skipped };
    }

private:
    float sampleAt (std::uint64_t position) const noexcept
    {
        return samples[position % size].load (std::memory_order_relaxed);
    }

    std::array<std::atomic<float>, size> samples {};
    std::atomic<std::uint64_t> published { 0 };
    std::atomic<std::uint64_t> reserved { 0 }; // `published` plus the block that is being written
};

} // namespace wrenamp::analysis
