#pragma once

#include "kit/ChromeTheme.h"

namespace mossgate::appkit::chrome::detail
{

/** The button for undo, or for redo if its arrow points forward. */
class HistoryArrowButton final : public juce::TextButton
{
public:
    HistoryArrowButton (bool forward, const ChromeTheme&);

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;

private:
    ChromeTheme theme;
    bool isForward;
};

} // namespace mossgate::appkit::chrome::detail
