#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <atomic>
#include <vector>

namespace wrenamp
{

/** Replaces parameter values that are NaN or infinite before the stages read them. */
class ParameterGuard
{
public:
    /** Guards all parameters of the processor that are in the parameter tree. */
    ParameterGuard (const juce::AudioProcessor&, juce::AudioProcessorValueTreeState&, int defaultDeviceIndex);

    /** Audio thread only. Call at the start of each block. */
    void check() noexcept;

private:
    struct Entry
    {
        std::atomic<float>* value;
        float fallback;
        bool keepsLast; // fall back to the last good value, because a jump to the default would be audible
    };

    std::vector<Entry> entries;
};

} // namespace wrenamp
