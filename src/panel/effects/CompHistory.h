#pragma once

#include "dsp/ScopeHistory.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

namespace wrenamp
{

/** The display's copy of the compressor's recent levels and gain. */
class CompHistory
{
public:
    using Point = compressor::ScopeHistory::Point;

    /** Copies the newest points. Returns whether the display has to be repainted. Set `isCompressorIdle` while there is
        no gain reduction. deepestGainDb() then returns 0 although a compressor that is off adds no new points. */
    bool update (const compressor::ScopeHistory& source, bool isCompressorIdle)
    {
        const auto reading = source.read (points);
        count = static_cast<std::size_t> (reading.numPoints);
        const auto isNew = reading.written != written || isCompressorIdle != isIdle;
        written = reading.written;
        isIdle = isCompressorIdle;
        return isNew;
    }

    /** The oldest point comes first. */
    std::span<const Point> getPoints() const noexcept { return { points.data(), count }; }

    /** Number of points written since the program started. */
    std::int64_t getWritten() const noexcept { return written; }

    /** Returns the lowest gain of the last few points: 0 or negative. */
    float deepestGainDb (std::size_t last) const
    {
        auto deepest = 0.0f;
        for (const auto& point : getPoints().last (isIdle ? 0 : std::min (last, count)))
            deepest = std::min (deepest, point.gainDb);
        return deepest;
    }

private:
    std::array<Point, compressor::ScopeHistory::capacity> points {};
    std::size_t count = 0;
    std::uint32_t written = 0;
    bool isIdle = false;
};

} // namespace wrenamp
