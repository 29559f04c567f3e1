#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** The header: brand, compare slots, undo, preset, and the window's own buttons. */
class Chrome final : public juce::Component
{
public:
    explicit Chrome (AmpProcessor&);

    /** Where the brand ends and the strip of the chain may begin, and the button where it has to end. */
    int brandEnd() const { return 0; }
    juce::Rectangle<int> settingsButtonBounds() const { return {}; }

    /** Whether the button for the full screen shows the way back. */
    void setFullScreen (bool) {}

    std::function<void()> onSettingsClick;
    std::function<void()> onFullScreenClick;
};

} // namespace wrenamp
