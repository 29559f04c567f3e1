#include "kit/ShowingTimer.h"

namespace wrenamp
{

ShowingTimer::ShowingTimer (juce::Component& watched, int hz, std::function<void()> onTick)
    : ComponentMovementWatcher (&watched), ticksPerSecond (hz), tick (std::move (onTick))
{
    componentVisibilityChanged();
}

void ShowingTimer::componentVisibilityChanged()
{
    if (getComponent()->isShowing())
        startTimerHz (ticksPerSecond);
    else
        stopTimer();
}

void ShowingTimer::timerCallback()
{
    // A minimised window hides its components without telling them.
    if (getComponent()->isShowing())
        tick();
}

} // namespace wrenamp
