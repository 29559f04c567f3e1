#pragma once

namespace juce
{
class Component;
}

namespace wrenamp::platform
{

/** Tells the window manager to keep a window above its owner. Call after juce::Component::addToDesktop(), but before
    the window is shown, because some window managers check the owner only then. */
void setOwner (const juce::Component& window, const juce::Component& owner);

} // namespace wrenamp::platform
