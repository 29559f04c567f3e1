#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <atomic>
#include <functional>

namespace wrenamp
{

/** Ticks for a component while it can be seen, and rests while it or a parent is hidden. */
class ShowingTimer final : private juce::Timer, private juce::ComponentMovementWatcher
{
public:
    /** Make it a member of the watched component. The first tick comes one period after the component is shown. The
       flag tells another thread that somebody looks. */
    ShowingTimer (juce::Component& watched,
                  int hz,
                  std::function<void()> onTick,
                  std::atomic<bool>* isWatched = nullptr);
    ~ShowingTimer() override;

    bool isTicking() const noexcept { return isTimerRunning(); }

    /** Has all that can be seen catch up at once, for pictures that can't wait for the next tick. */
    static void tickAll();

private:
    using ComponentMovementWatcher::componentMovedOrResized;
    using ComponentMovementWatcher::componentVisibilityChanged;
    void componentMovedOrResized (bool, bool) override {}
    void componentPeerChanged() override {}
    void componentVisibilityChanged() override;
    void timerCallback() override;
    void setWatched (bool) noexcept;

    const int ticksPerSecond;
    const std::function<void()> tick;
    std::atomic<bool>* const watchedFlag;
};

} // namespace wrenamp
