#pragma once

#include <cstddef>
#include <stdexcept>
#include <string>
#include <vector>

namespace nam
{

[[noreturn]] inline void throw_too_few_weights (std::size_t provided)
{
    throw std::runtime_error ("Weight mismatch: provided " + std::to_string (provided)
                              + " weights, but the model expects more.");
}

/** Reads a capture's flat list of weights from front to back. */
class WeightCursor
{
public:
    explicit WeightCursor (const std::vector<float>& weights) : _weights (weights) {}

    float Next()
    {
        if (IsAtEnd())
            throw_too_few_weights (_weights.size());
        return _weights[_position++];
    }

    template <typename Range>
    void Fill (Range&& range)
    {
        for (auto& value : range)
            value = Next();
    }

    bool IsAtEnd() const { return _position == _weights.size(); }
    /** Returns the number of weights read so far. */
    std::size_t Position() const { return _position; }

private:
    const std::vector<float>& _weights;
    std::size_t _position = 0;
};

} // namespace nam
