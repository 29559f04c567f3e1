#pragma once

#include <juce_events/juce_events.h>

#include <memory>

namespace wrenamp::platform
{

/** One worker that is waited for at the end, however long its last job takes: killing a thread would leave its locks
    behind. */
struct PatientPool : juce::ThreadPool
{
    PatientPool() : ThreadPool (1) {}
    ~PatientPool() { removeAllJobs (true, -1); }
};

/** Work that its owner has done on a thread pool. The answer comes back on the message thread, unless the owner has
   gone meanwhile: this is a member of it. */
class PoolWork
{
public:
    /** `work` owns all that it touches and throws nothing. `answer` takes what it returns and may use the owner. */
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

    /** Message thread: an answer is still to come. */
    bool isBusy() const noexcept { return unanswered > 0; }

private:
    int unanswered = 0;
    std::shared_ptr<const bool> alive = std::make_shared<const bool> (true);
};

} // namespace wrenamp::platform
