#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <atomic>
#include <functional>

namespace wrenamp
{

/** Returns whether a component and all its parents are visible. Faster than isShowing(), which asks the X server. */
bool isInSight (const juce::Component&);

/** Returns whether a component is in sight and its window is not minimised. May be wrong for half a second after a
    window was minimised or restored. */
bool isOnScreen (const juce::Component&);

/** A timer for a component, which runs only while the component is on screen. All instances share one juce::Timer. */
class ShowingTimer final : private juce::ComponentMovementWatcher
{
public:
    /** Make it a member of the watched component. The first tick comes one period after the component is shown.
        `isWatched` is true while the component is on screen, so that other threads collect data only then. */
    ShowingTimer (juce::Component& watched,
                  int hz,
                  std::function<void()> onTick,
                  std::atomic<bool>* isWatched = nullptr);
    ~ShowingTimer() override;

    bool isTicking() const noexcept { return ticking; }

    /** Calls `onTick` of all running timers, before a picture is taken that can't wait for the next tick. */
    static void tickAll();

private:
    class Clock;

    using ComponentMovementWatcher::componentMovedOrResized;
    using ComponentMovementWatcher::componentVisibilityChanged;
    void componentMovedOrResized (bool, bool) override {}
    void componentPeerChanged() override {}
    void componentVisibilityChanged() override;
    void run();
    void setTicking (bool);
    void setWatched (bool) noexcept;

    const double periodMs;
    const std::function<void()> tick;
    std::atomic<bool>* const watchedFlag;
    juce::SharedResourcePointer<Clock> clock;
    double dueMs = 0.0;
    bool ticking = false;
};

} // namespace wrenamp
