#pragma once

#include "kit/ChromeTheme.h"

#include <optional>

namespace mossgate::appkit::chrome
{

/** How far the header reaches down. */
struct HeaderShape
{
    int level = 28;     // the band, and the line along its lower edge
    int depth = 58;     // the brand's tab, which hangs below it
    bool inset = false; // the tab starts with a curve instead of the window's edge
};

/** What a brand tab can hold. */
class BlisterMark : public juce::Component
{
public:
    virtual int preferredWidth (int height) const = 0;

    std::optional<int> logoX; // the logo's left edge; the tab that holds the mark sets it
};

/** Adds the tab's edge from its upper left corner, down, along the bottom and up to the upper right corner. */
void blisterPath (juce::Path&, bool inset, float left, float width, float top, float bottom);

/** The filled tab below the header's band. Clicks go to what it holds. */
class BrandBlister final : public juce::Component, private juce::ComponentListener
{
public:
    BrandBlister (HeaderShape, const ChromeTheme&);
    ~BrandBlister() override;

    /** Not owned; null takes the mark out. */
    void setContent (BlisterMark*);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void componentBeingDeleted (juce::Component&) override { content = nullptr; }

    HeaderShape shape;
    ChromeTheme theme;
    BlisterMark* content = nullptr;
};

} // namespace mossgate::appkit::chrome
