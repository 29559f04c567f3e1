#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace mossgate::appkit::chrome
{

/** The look of the header's menus, or JUCE's look if there is no typeface. Must outlive the menus. */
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
    void preparePopupMenuWindow (juce::Component& menu) override
    {
        getDefaultLookAndFeel().preparePopupMenuWindow (menu);
    }

private:
    juce::Typeface::Ptr typeface;
    float tracking;
};

} // namespace mossgate::appkit::chrome
