#pragma once

#include "engine/ScopeRing.h"

#include <algorithm>
#include <cmath>

namespace wrenamp
{

/** The octave's input and the voice that it adds, for its scope. Recording stops during silence, so that the scope
    keeps showing the last note. */
class OctaveFeed
{
public:
    using Ring = ScopeRing<16384>;

    /** Set by the scope while it is visible. */
    std::atomic<bool> wanted { false };

    /** Call only while audio is stopped. */
    void prepare (double sampleRate) noexcept
    {
        silenceLimit = static_cast<int> (sampleRate / 4.0);
        silentSamples = silenceLimit;
    }

    void write (const float* dry, const float* processed, int numSamples) noexcept
    {
        ring.beginWrite();

        for (int i = 0; i < numSamples; ++i)
        {
            const auto added = processed[i] - dry[i];
            const auto silent = std::abs (dry[i]) < 1.0e-4f && std::abs (added) < 1.0e-4f;
            silentSamples = silent ? std::min (silentSamples + 1, silenceLimit + 1) : 0;
            if (silentSamples <= silenceLimit)
                ring.push (dry[i], added);
        }

        ring.endWrite();
    }

    const Ring& getRing() const noexcept { return ring; }

private:
    Ring ring;
    int silenceLimit = 12000;
    int silentSamples = 12000;
};

} // namespace wrenamp
