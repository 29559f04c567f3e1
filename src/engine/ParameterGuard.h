#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

#include <atomic>
#include <vector>

namespace wrenamp
{

/** Keeps values that are no numbers away from the stages, whoever sent them. */
class ParameterGuard
{
public:
    /** Watches the parameters of the processor that the tree holds. */
    ParameterGuard (const juce::AudioProcessor&, juce::AudioProcessorValueTreeState&, int defaultDeviceIndex);

    /** Audio thread, at the head of each block. */
    void check() noexcept;

private:
    struct Entry
    {
        std::atomic<float>* value;
        float fallback;
        bool keepsLast; // a jump to the fallback would be heard
    };

    std::vector<Entry> entries;
};

} // namespace wrenamp
