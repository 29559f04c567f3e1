#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <type_traits>
#include <utility>

namespace wrenamp
{

/** Returns a callback for asynchronous calls, which does nothing once its owner was deleted. */
template <typename Owner, typename Callback>
auto whileAlive (Owner& owner, Callback callback)
{
    // juce::WeakReference works with juce::Component, but not with its subclasses.
    using Watched = std::conditional_t<std::is_base_of_v<juce::Component, Owner>, juce::Component, Owner>;
    return [alive = juce::WeakReference<Watched> (&owner), callback = std::move (callback)] (auto&&... arguments)
    {
        if (alive != nullptr)
            callback (std::forward<decltype (arguments)> (arguments)...);
    };
}

} // namespace wrenamp
