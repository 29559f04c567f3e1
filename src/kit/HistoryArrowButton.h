#pragma once

#include "kit/ChromeTheme.h"

namespace mossgate::appkit::chrome::detail
{

/** Undo, or redo when it points forward. */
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
