#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Meter of the compressor's gain reduction: a bar that grows downwards from the top. */
class CompGrColumn final : public juce::Component
{
public:
    CompGrColumn() { setInterceptsMouseClicks (false, false); }

    /** `gainDb` is 0 or negative. */
    void setGainDb (float gainDb);

    void paint (juce::Graphics&) override;

private:
    float shownDb = 0.0f;
};

} // namespace wrenamp
