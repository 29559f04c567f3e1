#include "kit/ShowingTimer.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace wrenamp
{
namespace
{

/** Caches the answer for half a second, because a request to the X server is slow and many timers need it. */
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

} // namespace

bool isInSight (const juce::Component& component)
{
    const auto* shown = &component;
    while (shown != nullptr && shown->isVisible())
        shown = shown->getParentComponent();
    return shown == nullptr;
}

bool isOnScreen (const juce::Component& component)
{
    return isInSight (component) && ! isMinimised (component.getPeer());
}

/** The shared timer, which wakes the program only once for all ticks that are due. */
class ShowingTimer::Clock final : private juce::Timer
{
public:
    void add (ShowingTimer& timer)
    {
        timer.dueMs = juce::Time::getMillisecondCounterHiRes() + timer.periodMs;
        timers.push_back (&timer);
        updateInterval();
    }

    void remove (ShowingTimer& timer)
    {
        std::erase (timers, &timer);
        updateInterval();
    }

    /** Visits a copy of the list, because a tick may create or delete timers. */
    template <typename Visitor>
    void visit (Visitor&& visitor)
    {
        for (auto* const timer : std::vector (timers))
            if (std::find (timers.begin(), timers.end(), timer) != timers.end())
                visitor (*timer);
    }

private:
    /** Sets the interval to the shortest period of all timers. */
    void updateInterval()
    {
        if (timers.empty())
            return stopTimer();
        const auto shortest =
            (*std::min_element (
                 timers.begin(), timers.end(), [] (const auto* a, const auto* b) { return a->periodMs < b->periodMs; }))
                ->periodMs;
        if (const auto interval = static_cast<int> (shortest); interval != getTimerInterval() || ! isTimerRunning())
            startTimer (interval);
    }

    void timerCallback() override
    {
        const juce::SharedResourcePointer<Clock> alive; // a tick may delete the last timer
        // Include timers that are due within half an interval, which would otherwise be late.
        const auto now = juce::Time::getMillisecondCounterHiRes() + 0.5 * getTimerInterval();
        visit (
            [now] (ShowingTimer& timer)
            {
                if (timer.dueMs > now)
                    return;
                timer.dueMs = std::max (timer.dueMs + timer.periodMs, now); // skip missed ticks
                timer.run();
            });
    }

    std::vector<ShowingTimer*> timers;
};

ShowingTimer::ShowingTimer (juce::Component& watched,
                            int hz,
                            std::function<void()> onTick,
                            std::atomic<bool>* isWatched)
    : ComponentMovementWatcher (&watched), periodMs (1000.0 / hz), tick (std::move (onTick)), watchedFlag (isWatched)
{
    componentVisibilityChanged();
}

ShowingTimer::~ShowingTimer()
{
    setTicking (false);
    setWatched (false);
}

void ShowingTimer::tickAll()
{
    juce::SharedResourcePointer<Clock>()->visit ([] (ShowingTimer& timer) { timer.tick(); });
}

void ShowingTimer::componentVisibilityChanged()
{
    const auto showing = getComponent()->isShowing();
    setWatched (showing);
    setTicking (showing);
}

void ShowingTimer::setTicking (bool shouldTick)
{
    if (std::exchange (ticking, shouldTick) == shouldTick)
        return;
    if (shouldTick)
        clock->add (*this);
    else
        clock->remove (*this);
}

void ShowingTimer::setWatched (bool isShowing) noexcept
{
    if (watchedFlag != nullptr)
        watchedFlag->store (isShowing, std::memory_order_relaxed);
}

void ShowingTimer::run()
{
    // JUCE reports when a parent is hidden, but not when the window is minimised.
    const auto seen = ! isMinimised (getComponent()->getPeer());
    setWatched (seen);
    if (seen)
        tick();
}

} // namespace wrenamp
