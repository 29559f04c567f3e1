#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** How much the compressor takes away right now, as a bar that hangs from the top. */
class CompGrColumn final : public juce::Component
{
public:
    CompGrColumn() { setInterceptsMouseClicks (false, false); }

    /** 0 or negative. */
    void follow (float gainDb);

    void paint (juce::Graphics&) override;

private:
    float shownDb = 0.0f;
};

} // namespace wrenamp
