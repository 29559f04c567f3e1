#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit::chrome
{

/** Popup menus in the header's typeface; without one they look as the framework draws them. It outlives its menus. */
class MenuLook final : public juce::LookAndFeel_V4
{
public:
    MenuLook (juce::Typeface::Ptr menuTypeface, float menuTracking)
        : typeface (std::move (menuTypeface)), tracking (menuTracking)
    {
    }

    juce::Font sectionHeaderFont (float height) const;

    void drawPopupMenuSectionHeader (juce::Graphics&, const juce::Rectangle<int>&, const juce::String&) override;
    juce::Font getPopupMenuFont() override;

private:
    juce::Typeface::Ptr typeface;
    float tracking;
};

} // namespace mossgate::appkit::chrome
