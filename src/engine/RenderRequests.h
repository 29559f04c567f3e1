#pragma once

#include <atomic>

namespace wrenamp
{

/** Numbers the requests for a render and decides whether a finished one may still be used, because the player may have
    made another choice in the meantime. */
class RenderRequests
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
        const auto request = ++newest;
        if (purpose == Purpose::choice)
            chosen = request;
        return request;
    }

    /** Message thread only. Call when something was chosen that needs no render. Makes all requests so far obsolete. */
    void endAll() noexcept { chosen = ++newest; }

    /** Returns whether there was no later request, so that the render is still worth starting. Thread-safe. */
    bool isNewest (int request) const noexcept { return newest.load() == request; }

    /** Message thread only. Returns whether a finished render may be used. That includes an older preview while the
        next one is still being rendered. */
    bool isUsable (int request, Purpose purpose) const noexcept
    {
        return purpose == Purpose::preview ? request > chosen : isNewest (request);
    }

private:
    std::atomic<int> newest { 0 };
    int chosen = 0; // the last request that was no preview
};

} // namespace wrenamp
