#pragma once

#include <vector>

namespace nam
{

/** A model that can trade likeness for speed. This program plays it whole; others may play many at once. */
class SlimmableModel
{
public:
    virtual ~SlimmableModel() = default;

    /** From 0, the smallest, to 1, the whole model. Not on the audio thread. */
    virtual void SetSlimmableSize (double size) = 0;
    /** The sizes at which the choice changes, ascending. */
    virtual std::vector<double> GetSlimmableSizeBreakpoints() const = 0;
};

} // namespace nam
