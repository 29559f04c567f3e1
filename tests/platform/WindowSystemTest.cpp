#include "platform/WindowSystem.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <gtest/gtest.h>
#include <xcb/xcb.h>

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string_view>

namespace wrenamp::platform
{

TEST (WindowSystem, SeesThatTheDesktopHasMaximisedAWindow)
{
    juce::Component window;
    window.addToDesktop (0);
    EXPECT_FALSE (isMaximised (window));
    juce::Desktop::getMousePosition(); // waits until the X server knows the window

    const std::unique_ptr<xcb_connection_t, decltype (&xcb_disconnect)> display (xcb_connect (nullptr, nullptr),
                                                                                 &xcb_disconnect);
    const auto atom = [&display] (std::string_view name)
    {
        const auto request = xcb_intern_atom (display.get(), 0, static_cast<std::uint16_t> (name.size()), name.data());
        const std::unique_ptr<xcb_intern_atom_reply_t, decltype (&std::free)> reply (
            xcb_intern_atom_reply (display.get(), request, nullptr), &std::free);
        return reply->atom;
    };
    const auto id = static_cast<xcb_window_t> (reinterpret_cast<std::uintptr_t> (window.getWindowHandle()));
    const auto vertically = atom ("_NET_WM_STATE_MAXIMIZED_VERT"); // as when it fills half of the screen
    const auto change = xcb_change_property_checked (
        display.get(), XCB_PROP_MODE_REPLACE, id, atom ("_NET_WM_STATE"), XCB_ATOM_ATOM, 32, 1, &vertically);
    ASSERT_EQ (xcb_request_check (display.get(), change), nullptr);
    EXPECT_TRUE (isMaximised (window));
}

} // namespace wrenamp::platform
