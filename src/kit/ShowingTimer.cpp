#include "kit/ShowingTimer.h"

#include <algorithm>
#include <vector>

namespace wrenamp
{
namespace
{

/** Asks the display only now and then: it takes its time to answer, and many timers want to know. */
bool isMinimised (const juce::ComponentPeer* window)
{
    static const juce::ComponentPeer* askedFor = nullptr;
    static juce::uint32 askedAt = 0;
    static bool answer = false;

    const auto now = juce::Time::getApproximateMillisecondCounter();
    if (window != askedFor || now - askedAt > 500)
    {
        askedFor = window;
        askedAt = now;
        answer = window == nullptr || window->isMinimised();
    }
    return answer;
}

/** All there are, on the message thread. */
std::vector<ShowingTimer*>& allTimers()
{
    static std::vector<ShowingTimer*> timers;
    return timers;
}

} // namespace

ShowingTimer::ShowingTimer (juce::Component& watched,
                            int hz,
                            std::function<void()> onTick,
                            std::atomic<bool>* isWatched)
    : ComponentMovementWatcher (&watched), ticksPerSecond (hz), tick (std::move (onTick)), watchedFlag (isWatched)
{
    allTimers().push_back (this);
    componentVisibilityChanged();
}

ShowingTimer::~ShowingTimer()
{
    setWatched (false);
    std::erase (allTimers(), this);
}

void ShowingTimer::tickAll()
{
    // A tick may build controls anew, and their timers with them.
    for (auto* timer : std::vector (allTimers()))
        if (std::count (allTimers().begin(), allTimers().end(), timer) > 0 && timer->isTicking())
            timer->tick();
}

void ShowingTimer::componentVisibilityChanged()
{
    const auto showing = getComponent()->isShowing();
    setWatched (showing);
    if (showing)
        startTimerHz (ticksPerSecond);
    else
        stopTimer();
}

void ShowingTimer::setWatched (bool isShowing) noexcept
{
    if (watchedFlag != nullptr)
        watchedFlag->store (isShowing, std::memory_order_relaxed);
}

void ShowingTimer::timerCallback()
{
    // A minimised window hides its components without telling them; of hidden parents the watcher hears.
    const auto seen = ! isMinimised (getComponent()->getPeer());
    setWatched (seen);
    if (seen)
        tick();
}

} // namespace wrenamp
