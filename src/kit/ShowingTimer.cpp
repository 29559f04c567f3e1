#include "kit/ShowingTimer.h"

#include <algorithm>
#include <utility>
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

/** Wakes the program once for all that is due. */
class ShowingTimer::Clock final : private juce::Timer
{
public:
    void add (ShowingTimer& timer)
    {
        timer.dueMs = juce::Time::getMillisecondCounterHiRes() + timer.periodMs;
        timers.push_back (&timer);
        follow();
    }

    void remove (ShowingTimer& timer)
    {
        std::erase (timers, &timer);
        follow();
    }

    /** A tick may build controls anew, and their timers with them. */
    template <typename Visitor>
    void visit (Visitor&& visitor)
    {
        for (auto* const timer : std::vector (timers))
            if (std::find (timers.begin(), timers.end(), timer) != timers.end())
                visitor (*timer);
    }

private:
    /** As often as the busiest one wants. */
    void follow()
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
        const juce::SharedResourcePointer<Clock> alive; // the last timer may go in its own tick
        const auto now = juce::Time::getMillisecondCounterHiRes() + 0.5 * getTimerInterval();
        visit (
            [now] (ShowingTimer& timer)
            {
                if (timer.dueMs > now)
                    return;
                timer.dueMs = std::max (timer.dueMs + timer.periodMs, now); // what was missed is not made up for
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
    // A minimised window hides its components without telling them; of hidden parents the watcher hears.
    const auto seen = ! isMinimised (getComponent()->getPeer());
    setWatched (seen);
    if (seen)
        tick();
}

} // namespace wrenamp
