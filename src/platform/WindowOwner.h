#pragma once

namespace juce
{
class Component;
}

namespace wrenamp::platform
{

/** Tells the desktop that a window belongs to another one and stays above it. Some desktops look only once, as the
    window is shown. Both must be on the desktop. */
void setOwner (const juce::Component& window, const juce::Component& owner);

} // namespace wrenamp::platform
