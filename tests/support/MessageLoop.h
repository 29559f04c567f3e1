#pragma once

#include <juce_events/juce_events.h>

namespace juce
{
// JUCE does not declare this function in its headers. Its public functions run the message loop until it is stopped for
// good; this one only handles the next message.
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

/** Handles all messages that are waiting, and returns. */
inline void dispatchMessages()
{
    while (juce::dispatchNextMessageOnSystemQueue (true))
    {
    }
}

/** Handles messages until the condition is true. Returns false if it is still false after ten seconds. */
template <typename Condition>
[[nodiscard]] bool dispatchMessagesUntil (Condition&& holds)
{
    for (int i = 0; i < 10000; ++i)
    {
        dispatchMessages();
        if (holds())
            return true;
        juce::Thread::sleep (1);
    }
    return false;
}

} // namespace wrenamp
