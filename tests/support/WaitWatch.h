#pragma once

#include <functional>
#include <optional>

namespace wrenamp::test
{

struct Waits
{
    int locks = 0;
    std::optional<int> systemCall; // number of the first system call
};

/** Runs `work` and returns what could block the calling thread: the number of mutexes that `work` locks, and the first
    system call that it makes. The audio thread must do neither. Returns nothing if this cannot be measured, for example
    in a build with sanitizers. */
[[nodiscard]] std::optional<Waits> waitsDuring (const std::function<void()>& work);

} // namespace wrenamp::test
