#pragma once

#include <vector>

namespace nam
{

/** A model that can run at a smaller size: faster, but less accurate. This program always uses the full size. */
class SlimmableModel
{
public:
    virtual ~SlimmableModel() = default;

    /** Sets the size, from 0 (smallest) to 1 (full model). Do not call on the audio thread. */
    virtual void SetSlimmableSize (double size) = 0;
    /** Returns the sizes at which another model is selected, in ascending order. */
    virtual std::vector<double> GetSlimmableSizeBreakpoints() const = 0;
};

} // namespace nam
