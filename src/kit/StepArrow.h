#pragma once

#include "kit/ChromeTheme.h"

namespace mossgate::appkit::chrome
{

/** The button for the next or previous preset. */
class StepArrow final : public juce::Button
{
public:
    StepArrow (bool next, const ChromeTheme&);

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;

private:
    ChromeTheme theme;
    bool isNext;
};

} // namespace mossgate::appkit::chrome
