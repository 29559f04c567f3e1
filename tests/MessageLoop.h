#pragma once

#include <juce_events/juce_events.h>

namespace juce
{
// The framework keeps it to itself; it is the only way to serve the queue without ending the message loop for good.
#if JUCE_MAJOR_VERSION >= 8
namespace detail
{
bool dispatchNextMessageOnSystemQueue (bool returnIfNoPendingMessages);
}
using detail::dispatchNextMessageOnSystemQueue;
#else
bool dispatchNextMessageOnSystemQueue (bool returnIfNoPendingMessages);
#endif
} // namespace juce

namespace wrenamp
{

inline void serveMessages()
{
    while (juce::dispatchNextMessageOnSystemQueue (true))
    {
    }
}

/** Serves messages until the condition holds. False when it does not within ten seconds. */
template <typename Condition>
[[nodiscard]] bool serveMessagesUntil (Condition&& holds)
{
    for (int i = 0; i < 10000; ++i)
    {
        serveMessages();
        if (holds())
            return true;
        juce::Thread::sleep (1);
    }
    return false;
}

} // namespace wrenamp
