#pragma once

#include <chrono>
#include <future>
#include <optional>
#include <thread>
#include <utility>

namespace wrenamp
{

/** An asynchronous call of a sound server, which may block for ever. It runs on a detached thread and must own all data
    that it uses, because it can outlive this object. */
template <typename Answer>
class Inquiry
{
public:
    /** Calls `question` on a new thread. No-op while the answer to the previous question has not been taken. */
    template <typename Question>
    void ask (Question question)
    {
        if (isOpen())
            return;
        std::packaged_task<Answer()> task (std::move (question));
        expect (task.get_future());
        std::thread (std::move (task)).detach();
    }

    /** Takes over a call that was started elsewhere. */
    void expect (std::future<Answer> coming) { answer = std::move (coming); }

    bool isOpen() const { return answer.valid(); }

    /** Returns the answer once. Returns nothing when it has not arrived in time; it can then be taken later. */
    std::optional<Answer> take (std::chrono::milliseconds patience)
    {
        if (! isOpen() || answer.wait_for (patience) != std::future_status::ready)
            return std::nullopt;
        return answer.get();
    }

    /** Replaces `last` when the answer arrives in time. Returns false while the call is still running. */
    bool update (Answer& last, std::chrono::milliseconds patience)
    {
        if (auto next = take (patience))
            last = std::move (*next);
        return ! isOpen();
    }

private:
    std::future<Answer> answer;
};

} // namespace wrenamp
