#pragma once

#include "dsp/ScopeHistory.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

namespace wrenamp
{

/** The picture's own copy of what the compressor did lately. */
class CompHistory
{
public:
    using Point = compressor::ScopeHistory::Point;

    /** True when there is something new to draw. A compressor that rests adds no points, and takes nothing away. */
    bool follow (const compressor::ScopeHistory& source, bool compressorRests)
    {
        const auto reading = source.read (points);
        count = static_cast<std::size_t> (reading.numPoints);
        const auto isNew = reading.written != written || compressorRests != rests;
        written = reading.written;
        rests = compressorRests;
        return isNew;
    }

    /** Oldest first. */
    std::span<const Point> getPoints() const noexcept { return { points.data(), count }; }

    /** Points since the program started. */
    std::int64_t getWritten() const noexcept { return written; }

    /** The deepest gain of the last few points, in dB: 0 or negative. */
    float deepestGainDb (std::size_t last) const
    {
        auto deepest = 0.0f;
        for (const auto& point : getPoints().last (rests ? 0 : std::min (last, count)))
            deepest = std::min (deepest, point.gainDb);
        return deepest;
    }

private:
    std::array<Point, compressor::ScopeHistory::capacity> points {};
    std::size_t count = 0;
    std::uint32_t written = 0;
    bool rests = false;
};

} // namespace wrenamp
