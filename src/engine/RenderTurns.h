#pragma once

#include <atomic>

namespace wrenamp
{

/** Numbers the requests for a render and decides whether a finished one may still be used, because the player may have
    made another choice in the meantime. */
class RenderTurns
{
public:
    enum class Purpose
    {
        preview,
        choice
    };

    /** Message thread only. Starts a request and returns its number. */
    int begin (Purpose purpose) noexcept
    {
        const auto turn = ++newest;
        if (purpose == Purpose::choice)
            chosen = turn;
        return turn;
    }

    /** Message thread only. Call when something was chosen that needs no render. Makes all requests so far obsolete. */
    void endAll() noexcept { chosen = ++newest; }

    /** Returns whether there was no later request, so that the render is still worth starting. Thread-safe. */
    bool isNewest (int turn) const noexcept { return newest.load() == turn; }

    /** Message thread only. Returns whether a finished render may be used. That includes an older preview while the
        next one is still being rendered. */
    bool counts (int turn, Purpose purpose) const noexcept
    {
        return purpose == Purpose::preview ? turn > chosen : isNewest (turn);
    }

private:
    std::atomic<int> newest { 0 };
    int chosen = 0; // the last request that was no preview
};

} // namespace wrenamp
