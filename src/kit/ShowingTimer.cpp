#include "kit/ShowingTimer.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace wrenamp
{
namespace
{

/** Caches the result for half a second, because many timers need it and a request to the X server is slow. */
bool isMinimised (const juce::ComponentPeer* window)
{
    static const juce::ComponentPeer* cachedWindow = nullptr;
    static juce::uint32 cachedAtMs = 0;
    static bool cachedResult = false;

    const auto now = juce::Time::getApproximateMillisecondCounter();
    if (window != cachedWindow || now - cachedAtMs > 500)
    {
        cachedWindow = window;
        cachedAtMs = now;
        cachedResult = window == nullptr || window->isMinimised();
    }
    return cachedResult;
}

} // namespace

bool isInSight (const juce::Component& component)
{
    const auto* ancestor = &component;
    while (ancestor != nullptr && ancestor->isVisible())
        ancestor = ancestor->getParentComponent();
    return ancestor == nullptr;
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
        const auto latestDueMs = juce::Time::getMillisecondCounterHiRes() + 0.5 * getTimerInterval();
        visit (
            [latestDueMs] (ShowingTimer& timer)
            {
                if (timer.dueMs > latestDueMs)
                    return;
                timer.dueMs = std::max (timer.dueMs + timer.periodMs, latestDueMs); // skip missed ticks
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
    const auto isVisible = ! isMinimised (getComponent()->getPeer());
    setWatched (isVisible);
    if (isVisible)
        tick();
}

} // namespace wrenamp
