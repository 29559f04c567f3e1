#pragma once

#include <atomic>

namespace wrenamp
{

/** Decides which of the renders that were asked for still count when they are done: another choice may have been made
    meanwhile. */
class RenderTurns
{
public:
    enum class Purpose
    {
        preview,
        choice
    };

    /** Message thread: something is to be rendered. */
    int begin (Purpose purpose) noexcept
    {
        const auto turn = ++newest;
        if (purpose == Purpose::choice)
            chosen = turn;
        return turn;
    }

    /** Message thread: something was chosen that needs no rendering. */
    void endAll() noexcept { chosen = ++newest; }

    /** Any thread: nothing was asked for since, so the render is worth its time. */
    bool isNewest (int turn) const noexcept { return newest.load() == turn; }

    /** Message thread. While the next preview is being rendered an older one is better than none. */
    bool counts (int turn, Purpose purpose) const noexcept
    {
        return purpose == Purpose::preview ? turn > chosen : isNewest (turn);
    }

private:
    std::atomic<int> newest { 0 };
    int chosen = 0; // the last turn that was no preview
};

} // namespace wrenamp
