#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstddef>
#include <cstdint>

namespace wrenamp::analysis
{

/** The newest input of the guitar, for the tuner. The audio thread writes and never waits; the message thread reads. A
    sample that is no number reads as 0. */
class AnalysisRing
{
public:
    static constexpr std::size_t size = 32768;
    /** The most that one call of takeNew hands over: the rest of the ring is room for what is written meanwhile. */
    static constexpr std::size_t longestTake = 24576;

    using Snapshot = std::array<float, size>;
    using Scratch = std::array<float, longestTake>;

    struct Taken
    {
        const float* samples; // within the scratch
        std::size_t count;
        std::uint64_t skipped; // older samples that were lost before these
    };

    void write (const float* newest, int numSamples) noexcept
    {
        const auto count = static_cast<std::uint64_t> (std::max (numSamples, 0));
        const auto start = published.load (std::memory_order_relaxed);

        // A reader that sees one of the new samples also sees that its place was reserved.
        reserved.store (start + count, std::memory_order_relaxed);
        std::atomic_thread_fence (std::memory_order_release);

        for (auto i = count - std::min<std::uint64_t> (count, size); i < count; ++i)
            samples[(start + i) % size].store (std::isfinite (newest[i]) ? newest[i] : 0.0f, std::memory_order_relaxed);

        published.store (start + count, std::memory_order_release);
    }

    /** How many samples were ever written. */
    std::uint64_t written() const noexcept { return published.load (std::memory_order_acquire); }

    /** Copies everything, oldest sample first. A block that is being written may be there in part. */
    void copy (Snapshot& snapshot) const noexcept
    {
        const auto oldest = written();
        for (std::size_t i = 0; i < size; ++i)
            snapshot[i] = sampleAt (oldest + i);
    }

    /** Takes what was written since `readCount`, which is a value of written(), and moves that on. */
    Taken takeNew (std::uint64_t& readCount, Scratch& scratch) const noexcept
    {
        const auto end = written();
        const auto first = end - std::min<std::uint64_t> (end - readCount, longestTake);
        const auto count = static_cast<std::size_t> (end - first);

        for (std::size_t i = 0; i < count; ++i)
            scratch[i] = sampleAt (first + i);

        std::atomic_thread_fence (std::memory_order_acquire);
        const auto writing = reserved.load (std::memory_order_relaxed);
        const auto torn = static_cast<std::size_t> (
            std::min<std::uint64_t> (writing > first + size ? writing - first - size : 0, count));

        const auto skipped = first - readCount + torn;
        readCount = end;
        return { scratch.data() + torn, count - torn, skipped };
    }

private:
    float sampleAt (std::uint64_t position) const noexcept
    {
        return samples[position % size].load (std::memory_order_relaxed);
    }

    std::array<std::atomic<float>, size> samples {};
    std::atomic<std::uint64_t> published { 0 };
    std::atomic<std::uint64_t> reserved { 0 }; // published, and what is being written
};

} // namespace wrenamp::analysis
