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
    /** Message thread only. Calls `work` on the pool, then `answer` with its result on the message thread. `work` must
        not throw and must own all data that it uses; `answer` can use the owner. */
    template <typename Work, typename Answer>
    void start (juce::ThreadPool& pool, Work work, Answer answer)
    {
        ++unanswered;
        pool.addJob (
            [this, token = std::weak_ptr (alive), work = std::move (work), answer = std::move (answer)]() mutable
            {
                auto result = std::make_shared<decltype (work())> (work());
                juce::MessageManager::callAsync (
                    [this, token, answer = std::move (answer), result]() mutable
                    {
                        if (token.expired())
                            return;
                        --unanswered;
                        answer (std::move (*result));
                    });
            });
    }

    /** Returns true while a result is pending. Message thread only. */
    bool isBusy() const noexcept { return unanswered > 0; }

private:
    int unanswered = 0;
    std::shared_ptr<const bool> alive = std::make_shared<const bool> (true);
};

} // namespace wrenamp::platform
