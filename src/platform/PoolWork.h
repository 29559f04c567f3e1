#pragma once

#include <juce_events/juce_events.h>

#include <memory>

namespace wrenamp::platform
{

/** A pool with one thread. The destructor waits until the running job has ended. juce::ThreadPool would kill the thread
    after a timeout, and its locks would stay locked. */
struct SingleThreadPool : juce::ThreadPool
{
    SingleThreadPool() : ThreadPool (1) {}
    ~SingleThreadPool() { removeAllJobs (true, -1); }
};

/** Runs jobs on a thread pool and returns their results on the message thread. Make it a member of the object that
    needs the results: after its destruction, they are discarded. */
class PoolWork
{
public:
    /** Message thread only. Calls `work` on the pool, then `callback` with its result on the message thread. `work`
        must not throw and must own all data that it uses; `callback` can use the owner. */
    template <typename Work, typename Callback>
    void start (juce::ThreadPool& pool, Work work, Callback callback)
    {
        ++pendingResults;
        pool.addJob (
            [this, token = std::weak_ptr (alive), work = std::move (work), callback = std::move (callback)]() mutable
            {
                auto result = std::make_shared<decltype (work())> (work());
                juce::MessageManager::callAsync (
                    [this, token, callback = std::move (callback), result]() mutable
                    {
                        if (token.expired())
                            return;
                        --pendingResults;
                        callback (std::move (*result));
                    });
            });
    }

    /** Returns true while a result is pending. Message thread only. */
    bool isBusy() const noexcept { return pendingResults > 0; }

private:
    int pendingResults = 0;
    std::shared_ptr<const bool> alive = std::make_shared<const bool> (true);
};

} // namespace wrenamp::platform
