// Makes JUCE declare XWindowSystem, which owns its connection to the X server.
#define JUCE_GUI_BASICS_INCLUDE_XHEADERS 1

#include "platform/WindowSystem.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp::platform
{

void setOwner ([[maybe_unused]] const juce::Component& window, [[maybe_unused]] const juce::Component& owner)
{
#if JUCE_LINUX
    if (auto* const display = juce::XWindowSystem::getInstance()->getDisplay())
    {
        const auto idOf = [] (const juce::Component& known)
        { return static_cast<::Window> (reinterpret_cast<std::uintptr_t> (known.getWindowHandle())); };
        XSetTransientForHint (display, idOf (window), idOf (owner));
        XFlush (display);
    }
#endif
}

void hideReleasesOfHeldKeys()
{
#if JUCE_LINUX
    if (auto* const display = juce::XWindowSystem::getInstance()->getDisplay())
        XkbSetDetectableAutoRepeat (display, True, nullptr);
#endif
}

} // namespace wrenamp::platform
