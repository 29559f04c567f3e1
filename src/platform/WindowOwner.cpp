#include "platform/WindowOwner.h"

#include <juce_gui_basics/juce_gui_basics.h>

#if JUCE_LINUX
#include <xcb/xcb.h>

#include <cstdint>
#include <cstdlib>
#include <memory>
#endif

namespace wrenamp::platform
{

void setOwner ([[maybe_unused]] const juce::Component& window, [[maybe_unused]] const juce::Component& owner)
{
#if JUCE_LINUX
    // JUCE does not give access to its X11 connection, so open another one. JUCE's request for the mouse position makes
    // sure that the X server knows the window.
    juce::Desktop::getMousePosition();
    const std::unique_ptr<xcb_connection_t, decltype (&xcb_disconnect)> display (xcb_connect (nullptr, nullptr),
                                                                                 &xcb_disconnect);
    if (xcb_connection_has_error (display.get()) != 0)
        return;

    const auto idOf = [] (const juce::Component& known)
    { return static_cast<std::uint32_t> (reinterpret_cast<std::uintptr_t> (known.getWindowHandle())); };
    const auto ownerId = idOf (owner);
    const auto change = xcb_change_property_checked (display.get(),
                                                     XCB_PROP_MODE_REPLACE,
                                                     idOf (window),
                                                     XCB_ATOM_WM_TRANSIENT_FOR,
                                                     XCB_ATOM_WINDOW,
                                                     32,
                                                     1,
                                                     &ownerId);
    std::free (xcb_request_check (display.get(), change)); // waits: closing the connection could lose the change
#endif
}

} // namespace wrenamp::platform
