#pragma once

#include "kit/IconButton.h"
#include "kit/Menu.h"
#include "kit/ProductHeader.h"
#include "kit/VersionBadge.h"
#include "kit/VersionStamp.h"
#include "panel/header/Presets.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** The header: brand, snapshots, undo, preset, and the window's buttons. */
class Chrome final : public juce::Component, public juce::DragAndDropContainer
{
public:
    explicit Chrome (AmpProcessor&);
    ~Chrome() override;

    // The chain strip lies between the end of the brand and the settings button.
    int brandEnd() const;
    juce::Rectangle<int> settingsButtonBounds() const;

    /** Shows the button that leaves full screen, or the one that enters it. Only the stand-alone program has them. */
    void setHeaderVariant (bool isFullScreen);

    /** Updates the snapshots, undo buttons and preset. */
    void refresh();

    /** Shows a menu at the settings button. */
    void showGearMenu (Menu menu) { showMenu (std::move (menu), settingsButton); }

    /** The parts of the header, for the web export. */
    struct Parts
    {
        mossgate::appkit::chrome::ProductHeader& header;
        juce::Component& settingsButton;
        juce::Component* fullScreenButton; // the visible one; nullptr unless stand-alone
    };
    Parts getParts() noexcept;

    bool hitTest (int x, int y) override;
    void resized() override;

    std::function<void()> onSettingsClick;
    std::function<void()> onFullScreenClick;

private:
    using IconButton = mossgate::appkit::IconButton;

    void setUpButton (IconButton&, const juce::String& title, const juce::String& tooltip);
    void connectHeader();
    void refreshCompareCell();
    void refreshPresetCell();
    void showRegisterMenu (int slot);
    void showPresetMenu (juce::Component& name);
    void showMenu (Menu, juce::Component& origin);
    void syncMenuColours();

    AmpProcessor& amp;
    const bool isStandalone;
    bool fullScreenShown = false;

    IconButton settingsButton { IconButton::Icon::gear };
    IconButton fullScreenButton { IconButton::Icon::fullScreen };
    IconButton leaveFullScreenButton { IconButton::Icon::leaveFullScreen };
    mossgate::appkit::VersionStamp stamp;
    mossgate::appkit::VersionBadge badge; // never visible, but opens the About panel
    mossgate::appkit::chrome::ProductHeader header;
    Presets presets { amp, [this] { refresh(); } };
};

} // namespace wrenamp
