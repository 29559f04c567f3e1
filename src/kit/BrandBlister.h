#pragma once

#include "kit/ChromeTheme.h"

#include <optional>

namespace mossgate::appkit::chrome
{

/** The heights of the header's parts, and the shape of the brand's tab. */
struct HeaderShape
{
    int level = 28;     // height of the band
    int depth = 58;     // height of the brand's tab, which extends below the band
    bool inset = false; // the tab's left edge is a curve instead of the window's edge
};

/** The base class for the contents of the brand's tab. */
class BlisterMark : public juce::Component
{
public:
    virtual int preferredWidth (int height) const = 0;

    std::optional<int> logoX; // the logo's left edge, set by the tab
};

/** Adds the tab's edge from its upper left corner, down, along the bottom and up to the upper right corner. */
void blisterPath (juce::Path&, bool inset, float left, float width, float top, float bottom);

/** The brand's tab, which extends below the header's band. Only its contents take clicks. */
class BrandBlister final : public juce::Component, private juce::ComponentListener
{
public:
    BrandBlister (HeaderShape, const ChromeTheme&);
    ~BrandBlister() override;

    /** Shows a mark, which is not owned. Pass nullptr to remove it. */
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
