#pragma once

#include <chrono>
#include <future>
#include <optional>
#include <thread>
#include <utility>

namespace wrenamp
{

/** A question to a sound server, which may hold whoever asks it for ever. So a thread asks that need not come back, and
    what it works with belongs to the question alone. */
template <typename Answer>
class Inquiry
{
public:
    /** Nothing happens while the last question is still open. */
    template <typename Question>
    void ask (Question question)
    {
        if (isOpen())
            return;
        std::packaged_task<Answer()> task (std::move (question));
        expect (task.get_future());
        std::thread (std::move (task)).detach();
    }

    /** For a question that somebody else asks. */
    void expect (std::future<Answer> coming) { answer = std::move (coming); }

    bool isOpen() const { return answer.valid(); }

    /** The answer, once. It may still be had later when it takes longer than this. */
    std::optional<Answer> take (std::chrono::milliseconds patience)
    {
        if (! isOpen() || answer.wait_for (patience) != std::future_status::ready)
            return std::nullopt;
        return answer.get();
    }

    /** Puts the answer in the place of the last one. False while the question is still open. */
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
