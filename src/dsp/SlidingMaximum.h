#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace wrenamp::dsp
{

/** Maximum of the last `windowLength` values. The CPU load does not depend on the length. */
class SlidingMaximum
{
public:
    void prepare (int windowLength)
    {
        length = std::max (windowLength, 1);
        ring.assign (static_cast<size_t> (length), {});
        reset();
    }

    void reset() noexcept
    {
        head = tail = 0;
        count = 0;
        numPushed = 0;
    }

    /** Takes the next value and returns the largest in the window. */
    float push (float value) noexcept
    {
        if (count > 0 && ring[head].number <= numPushed - length)
        {
            head = next (head);
            --count;
        }
        // A value that is followed by a larger one will never be the largest again.
        while (count > 0 && ! (ring[previous (tail)].value > value))
        {
            tail = previous (tail);
            --count;
        }
        ring[tail] = { value, numPushed++ };
        tail = next (tail);
        ++count;
        return ring[head].value;
    }

private:
    struct Entry
    {
        float value = 0.0f;
        std::int64_t number = 0;
    };

    [[nodiscard]] size_t next (size_t index) const noexcept { return index + 1 == ring.size() ? 0 : index + 1; }
    [[nodiscard]] size_t previous (size_t index) const noexcept { return (index == 0 ? ring.size() : index) - 1; }

    std::vector<Entry> ring { 1 }; // values decrease from head to tail
    size_t head = 0, tail = 0;
    int count = 0;
    std::int64_t length = 1;
    std::int64_t numPushed = 0;
};

} // namespace wrenamp::dsp
