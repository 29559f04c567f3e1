#pragma once

#include "kit/BrandBlister.h"
#include "tables/ProductTable.h"

#include <functional>
#include <optional>

namespace mossgate::appkit::chrome
{

/** The makers' logo with the names of the makers and the product. A click opens the product's web page. */
class BrandMark final : public BlisterMark
{
public:
    /** The positions of all parts. Invalid if the height is too small or a text is missing: nothing is drawn then. */
    struct Layout
    {
        struct Line
        {
            float height = 0.0f; // of the font
            float width = 0.0f;  // of the ink
            float baseline = 0.0f;
        };

        bool isValid = false;
        juce::Rectangle<float> logo, badge;
        float textX = 0.0f;
        Line line1, line2;
    };

    explicit BrandMark (const wrenamp::ProductInfo&);

    Layout layout (int height) const;
    int preferredWidth (int height) const override;
    const juce::String& getLink() const noexcept { return link; }

    void paint (juce::Graphics&) override;
    void mouseEnter (const juce::MouseEvent&) override { setHover (true); }
    void mouseExit (const juce::MouseEvent&) override { setHover (false); }
    void mouseUp (const juce::MouseEvent&) override;

    std::function<void (const juce::URL&)> onClick; // opens the page in the browser unless replaced
    std::function<void (juce::Graphics&, juce::Rectangle<float>, bool hover)> badgePainter;
    bool compact = false; // without the badge
    juce::Colour line1Colour = juce::Colours::white;
    juce::Colour line2Colour = juce::Colours::white;
    juce::Colour logoColour = juce::Colours::white;
    std::optional<juce::Colour> hoverLine1Colour, hoverLine2Colour; // unset: a little brighter
    float ratioLimit = 1.6f;                                        // largest font height of line 2, relative to line 1

private:
    /** The outline of a text at a font height of 100 pixels. It is scaled to all other sizes. */
    struct Ink
    {
        explicit Ink (const juce::String& text);

        juce::Path outline; // left edge and baseline lie at 0
        float width = 0.0f, above = 0.0f, below = 0.0f;
    };

    void setHover (bool isOver);

    juce::String link;
    Ink ink1, ink2;
    float ascent, descent; // of the typeface, per pixel of font height
    bool hover = false;
};

} // namespace mossgate::appkit::chrome
