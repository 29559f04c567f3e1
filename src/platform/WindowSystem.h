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

/** Returns whether the desktop has maximised the window, at least in one direction. */
bool isMaximised (const juce::Component& window);

/** Returns whether Shift, Ctrl or Alt is held, or locked by sticky keys. Returns true if this is unknown, and while
    events are waiting: in a quick Ctrl+Z, Ctrl is released before JUCE has handled Z. */
bool isAnyModifierActive();

/** Makes the X server report the repeats of a held key without a key release before each of them. JUCE should ignore
    these releases, but takes about half of them for real ones: the press that follows has not arrived yet. */
void hideReleasesOfHeldKeys();

/** Makes JUCE 8 resize windows itself while the player drags their border, like JUCE 7. It would otherwise ask the
    desktop to do it, which does not know the aspect ratio of the content. JUCE would also miss the release of the mouse
    button. */
void keepDesktopFromDraggingBorders();

} // namespace wrenamp::platform
