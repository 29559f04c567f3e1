#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <algorithm>

namespace wrenamp
{

/** Returns whether a component accepts any of the dragged files. Returns false behind an open menu or dialog, where
    JUCE would not deliver the drop and the component would stay highlighted. */
inline bool
takesDrop (const juce::Component& component, const juce::StringArray& paths, bool (*isWanted) (const juce::File&))
{
    return ! component.isCurrentlyBlockedByAnotherModalComponent()
           && std::any_of (paths.begin(), paths.end(), [&] (const auto& path) { return isWanted (juce::File (path)); });
}

} // namespace wrenamp
