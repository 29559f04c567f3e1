#pragma once

#include <functional>
#include <optional>

namespace wrenamp::test
{

struct Waits
{
    int locks = 0;
    std::optional<int> systemCall; // the number of the first one
};

/** Where `work` could have to wait on this thread: mutexes that it takes, and its way into the kernel. What the audio
    thread runs must have neither. Nothing when this machine or a sanitizer does not let us look. */
[[nodiscard]] std::optional<Waits> waitsDuring (const std::function<void()>& work);

} // namespace wrenamp::test
