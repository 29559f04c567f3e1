#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <algorithm>

namespace wrenamp
{

/** Whether a component takes any of the files that are held over it. Behind an open menu or box the drop would never
    arrive, and the frame that promises it would stay. */
inline bool
takesDrop (const juce::Component& component, const juce::StringArray& paths, bool (*isWanted) (const juce::File&))
{
    return ! component.isCurrentlyBlockedByAnotherModalComponent()
           && std::any_of (paths.begin(), paths.end(), [&] (const auto& path) { return isWanted (juce::File (path)); });
}

} // namespace wrenamp
