#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstddef>
#include <cstdint>

namespace mossgate::analysis
{

/** Passes the latest samples of a signal from the audio thread to the interface, 30 times a second. The frames hold
    plain samples, oldest first; the interface computes the spectrum. */
template <int MaxOrder>
class RollingSpectrumTapT
{
public:
    static constexpr std::size_t capacity = std::size_t { 1 } << MaxOrder;

    struct Frame
    {
        std::array<float, capacity> samples {};
        int count = 0;
        int order = 0;     // count is 2 to this power
        int sinceLast = 0; // new samples since the previous frame, at most `capacity`
    };

    /** Call only while audio is stopped. Discards the samples so far, but not a frame that has not been taken yet. */
    void resetPositions() noexcept
    {
        written = writtenAtFrame = 0;
        lastOrder = -1;
    }

    // Audio thread

    void append (const float* samples, int numSamples) noexcept
    {
        for (int i = 0; i < numSamples; ++i)
            ring[written++ % capacity] = samples[i];
    }

    void appendSilence (int numSamples) noexcept
    {
        for (int i = 0; i < numSamples; ++i)
            ring[written++ % capacity] = 0.0f;
    }

    /** Call after each append. Never overwrites a frame that has not been taken yet. */
    void publishWhenDue (int order, double sampleRate) noexcept
    {
        const auto size = std::uint64_t { 1 } << std::clamp (order, 0, MaxOrder);
        if (written < size || ready.load (std::memory_order_acquire))
            return;

        const auto sinceLast = written - writtenAtFrame;
        const auto spacing = std::nearbyint (std::max (sampleRate, 8000.0) / 30.0);
        if (order == lastOrder && static_cast<double> (sinceLast) < spacing)
            return;

        const auto start = (written - size) % capacity;
        const auto untilWrap = std::min (size, capacity - start);
        const auto oldest = ring.begin() + static_cast<std::ptrdiff_t> (start);
        const auto rest = std::copy_n (oldest, untilWrap, frame.samples.begin());
        std::copy_n (ring.begin(), size - untilWrap, rest);
        frame.count = static_cast<int> (size);
        frame.order = std::clamp (order, 0, MaxOrder);
        frame.sinceLast = static_cast<int> (std::min<std::uint64_t> (sinceLast, capacity));

        writtenAtFrame = written;
        lastOrder = order;
        ready.store (true, std::memory_order_release);
    }

    // Interface

    /** Copies the latest frame and makes room for the next. Returns false when there is no new one. */
    bool take (Frame& copy) noexcept
    {
        if (! ready.load (std::memory_order_acquire))
            return false;

        std::copy_n (frame.samples.begin(), frame.count, copy.samples.begin());
        copy.count = frame.count;
        copy.order = frame.order;
        copy.sinceLast = frame.sinceLast;
        ready.store (false, std::memory_order_release);
        return true;
    }

private:
    std::array<float, capacity> ring {};
    std::uint64_t written = 0; // samples since the start
    std::uint64_t writtenAtFrame = 0;
    int lastOrder = -1;

    // On cache lines of their own: the interface polls them while the audio thread writes to the ring.
    alignas (64) std::atomic<bool> ready { false };
    alignas (64) Frame frame;
};

} // namespace mossgate::analysis

namespace wrenamp
{

using SpectrumTap = mossgate::analysis::RollingSpectrumTapT<14>;

/** The default FFT order for displays: 2^11 samples. */
inline constexpr int defaultFftOrder = 11;

} // namespace wrenamp
