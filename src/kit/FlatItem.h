#pragma once

#include "kit/ChromeTheme.h"

namespace mossgate::appkit::chrome
{

/** A text button without frame or ground. */
class FlatItem final : public juce::TextButton
{
public:
    explicit FlatItem (const juce::String& label = {}) : TextButton (label) {}

    juce::Font font() const { return theme.font (fontHeight); }

    /** The room a line of text takes in this item. */
    float textWidth (const juce::String& line) const;

    /** Begins with the label where the item shows only a part of it. */
    juce::String getTooltip() override;

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;

    ChromeTheme theme;
    float fontHeight = 12.0f;
    bool ellipsize = false; // shorten a label that is too wide
    juce::String tag;       // written before the label, half as strong

private:
    juce::String shownLabel() const;
};

} // namespace mossgate::appkit::chrome
