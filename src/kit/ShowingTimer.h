#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <atomic>
#include <functional>

namespace wrenamp
{

/** Whether a component and all that hold it are visible. The display is not asked, which would take its time. */
bool isInSight (const juce::Component&);

/** Whether it is in sight, and its window not minimised as far as the display was asked lately. */
bool isOnScreen (const juce::Component&);

/** Ticks for a component while it can be seen, and rests while it or a parent is hidden. All of them share one clock.
 */
class ShowingTimer final : private juce::ComponentMovementWatcher
{
public:
    /** Make it a member of the watched component. The first tick comes one period after the component is shown. The
       flag tells another thread that somebody looks. */
    ShowingTimer (juce::Component& watched,
                  int hz,
                  std::function<void()> onTick,
                  std::atomic<bool>* isWatched = nullptr);
    ~ShowingTimer() override;

    bool isTicking() const noexcept { return ticking; }

    /** Has all that can be seen catch up at once, for pictures that can't wait for the next tick. */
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
