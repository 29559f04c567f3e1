#pragma once

#include "nam/WeightCursor.h"

#include <cstddef>
#include <stdexcept>
#include <string>

namespace nam
{

/** Adds up the weights and the memory that a model needs, before anything is allocated, because all sizes come from a
    file. Doubles are exact for any realistic size and do not overflow. */
class ModelSize
{
public:
    /** Adds weights that are read from the file. */
    void AddWeights (double rows, double columns = 1.0, double taps = 1.0) { _weights += rows * columns * taps; }
    /** Adds weights as they are stored in the model, which can take more room than in the file. */
    void AddMemory (double rows, double columns, double taps) { _memory += rows * columns * taps; }
    /** Adds the buffers of a signal: its history and about one block for each channel. */
    void AddSignal (double channels, double lookback) { _memory += channels * (2.0 * lookback + 1024.0); }

    void CheckMemory() const
    {
        constexpr auto max_values = 33554432.0; // 128 MB; captures need one or two
        if (_memory > max_values)
            throw std::runtime_error ("The model is too large");
    }

    void CheckWeights (std::size_t provided) const
    {
        if (_weights > static_cast<double> (provided))
            throw_too_few_weights (provided);
    }

private:
    double _weights = 0.0;
    double _memory = 0.0;
};

inline void require_positive (int value, const char* what)
{
    if (value < 1)
        throw std::runtime_error (std::string (what) + " must be positive, not " + std::to_string (value));
}

} // namespace nam
