#pragma once

namespace juce
{
class Component;
}

namespace wrenamp::platform
{

/** Tells the window manager to keep a window above its owner. Call before the window is shown, because some window
    managers check the owner only then. Both windows must be on the desktop already. */
void setOwner (const juce::Component& window, const juce::Component& owner);

} // namespace wrenamp::platform
