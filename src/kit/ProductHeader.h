#pragma once

#include "kit/BrandMark.h"
#include "kit/ChromeUnderline.h"
#include "kit/CompareCell.h"
#include "kit/MenuLook.h"
#include "kit/PresetSlotCell.h"

#include <array>

namespace mossgate::appkit::chrome
{

/** The band across the top of the window: brand, snapshots, preset, and the owner's items at the right. */
class ProductHeader final : public juce::Component, private juce::ComponentListener
{
public:
    static constexpr int numRightItems = 4;

    ProductHeader (ChromeTheme, const wrenamp::ProductInfo&, int numRegisters, HeaderShape = {});
    ~ProductHeader() override;

    /** Shows a component that belongs to the owner. Pass nullptr to remove it. A hidden component takes no room. Right
        items have the numbers 1 to 4, from left to right. */
    void setLeadingItem (juce::Component*, int width);
    void setRightItem (int number, juce::Component*, int width);

    int getBrandEnd() const { return blister.getRight(); }

    /** Beside the brand's tab, clicks below the band go to the components underneath. */
    bool hitTest (int x, int y) override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    struct Item
    {
        juce::Component* component = nullptr;
        int width = 0;

        bool isShown() const { return component != nullptr && component->isVisible(); }
    };

    void setItem (Item&, juce::Component*, int width);
    void componentVisibilityChanged (juce::Component&) override { resized(); }
    void componentBeingDeleted (juce::Component&) override;

    ChromeTheme theme;
    HeaderShape shape;

public:
    MenuLook menuLook; // of the header's menus
    BrandMark brand;
    CompareCell compareCell;
    PresetSlotCell presetCell;

private:
    BrandBlister blister;
    ChromeUnderline underline;
    std::array<Item, 1 + numRightItems> items; // the leading one, then the right ones
};

} // namespace mossgate::appkit::chrome
