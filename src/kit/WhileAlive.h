#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <type_traits>
#include <utility>

namespace wrenamp
{

/** A callback for what answers later: it does nothing once its owner is gone. */
template <typename Owner, typename Callback>
auto whileAlive (Owner& owner, Callback callback)
{
    // The framework can watch a juce::Component, but not what derives from it.
    using Watched = std::conditional_t<std::is_base_of_v<juce::Component, Owner>, juce::Component, Owner>;
    return [alive = juce::WeakReference<Watched> (&owner), callback = std::move (callback)] (auto&&... answer)
    {
        if (alive != nullptr)
            callback (std::forward<decltype (answer)> (answer)...);
    };
}

} // namespace wrenamp
