#pragma once

#include <chrono>
#include <future>
#include <optional>
#include <thread>
#include <utility>

namespace wrenamp
{

/** An asynchronous call to a sound server, which may block for ever. It runs on a detached thread and must own all data
    that it uses, because it can outlive this object. */
template <typename Result>
class AsyncCall
{
public:
    /** Calls `function` on a new thread. No-op while the result of the previous call has not been taken. */
    template <typename Function>
    void start (Function function)
    {
        if (isPending())
            return;
        std::packaged_task<Result()> task (std::move (function));
        adopt (task.get_future());
        std::thread (std::move (task)).detach();
    }

    /** Takes over a call that was started elsewhere. */
    void adopt (std::future<Result> startedCall) { result = std::move (startedCall); }

    /** Returns true until the result has been taken. */
    bool isPending() const { return result.valid(); }

    /** Returns the result once. Returns nothing if it does not arrive in time; it can then be taken later. */
    std::optional<Result> take (std::chrono::milliseconds timeout)
    {
        if (! isPending() || result.wait_for (timeout) != std::future_status::ready)
            return std::nullopt;
        return result.get();
    }

    /** Replaces `last` if the result arrives in time. Returns false while the call is still running. */
    bool update (Result& last, std::chrono::milliseconds timeout)
    {
        if (auto next = take (timeout))
            last = std::move (*next);
        return ! isPending();
    }

private:
    std::future<Result> result;
};

} // namespace wrenamp
