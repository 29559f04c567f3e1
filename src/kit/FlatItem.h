#pragma once

#include "kit/ChromeTheme.h"

namespace mossgate::appkit::chrome
{

/** A text button without a frame or background. */
class FlatItem final : public juce::TextButton
{
public:
    explicit FlatItem (const juce::String& label = {}) : TextButton (label) {}

    juce::Font font() const { return theme.font (fontHeight); }

    /** Returns the width of a line of text in the item's font. */
    float textWidth (const juce::String& line) const;

    /** Starts with the whole label if the item shows only a part of it. */
    juce::String getTooltip() override;

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;

    ChromeTheme theme;
    float fontHeight = 12.0f;
    bool ellipsize = false; // shorten a label that is too wide
    juce::String tag;       // shown before the label, at half its opacity

private:
    juce::String shownLabel() const;
};

} // namespace mossgate::appkit::chrome
