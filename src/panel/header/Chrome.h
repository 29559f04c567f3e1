#pragma once

#include "kit/IconButton.h"
#include "kit/ProductHeader.h"
#include "kit/VersionBadge.h"
#include "kit/VersionStamp.h"
#include "panel/header/Presets.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** The header: brand, compare slots, undo, preset, and the window's own buttons. */
class Chrome final : public juce::Component, public juce::DragAndDropContainer
{
public:
    explicit Chrome (AmpProcessor&);
    ~Chrome() override;

    /** Where the brand ends and the strip of the chain may begin, and the button where it has to end. */
    int brandEnd() const;
    juce::Rectangle<int> settingsButtonBounds() const;

    /** The window fills the screen: the button shows the way back. Only the program's own window has one. */
    void setHeaderVariant (bool isFullScreen);

    /** Shows what the workspace holds. */
    void refresh();

    /** At the settings button, in the header's look. The callback gets 0 when the menu was dismissed. */
    void showGearMenu (juce::PopupMenu, std::function<void (int)> callback);

    /** What a picture of the header is taken apart into. */
    struct Parts
    {
        mossgate::appkit::chrome::ProductHeader& header;
        juce::Component& settingsButton;
        juce::Component* fullScreenButton; // the one on show; null where the window is not the program's own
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
    void showMenu (juce::PopupMenu, juce::Component& target, std::function<void (int)> callback);
    void syncMenuColours();

    AmpProcessor& amp;
    const bool isStandalone;
    bool fullScreenShown = false;

    IconButton settingsButton { IconButton::Icon::gear };
    IconButton fullScreenButton { IconButton::Icon::fullScreen };
    IconButton leaveFullScreenButton { IconButton::Icon::leaveFullScreen };
    mossgate::appkit::VersionStamp stamp;
    mossgate::appkit::VersionBadge badge; // hidden: it opens the About panel
    mossgate::appkit::chrome::ProductHeader header;
    Presets presets { amp, [this] { refresh(); } };
};

} // namespace wrenamp
