#pragma once

#include <cstddef>
#include <stdexcept>
#include <string>
#include <vector>

namespace nam
{

[[noreturn]] inline void refuseTooFewWeights (std::size_t provided)
{
    throw std::runtime_error ("Weight mismatch: provided " + std::to_string (provided)
                              + " weights, but the model expects more.");
}

/** Reads a capture's flat list of weights from front to back. */
class WeightCursor
{
public:
    explicit WeightCursor (const std::vector<float>& weights) : _weights (weights) {}

    float next()
    {
        if (isAtEnd())
            refuseTooFewWeights (_weights.size());
        return _weights[_position++];
    }

    template <typename Range>
    void fill (Range&& range)
    {
        for (auto& value : range)
            value = next();
    }

    bool isAtEnd() const { return _position == _weights.size(); }
    /** Returns the number of weights read so far. */
    std::size_t position() const { return _position; }

private:
    const std::vector<float>& _weights;
    std::size_t _position = 0;
};

} // namespace nam
