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

/** Runs `work` and reports what could block the calling thread in it: how many mutexes it locks, and whether it makes a
    system call. The audio thread must do neither. Returns nothing if this cannot be measured, as in a build
    with sanitizers. */
[[nodiscard]] std::optional<Waits> waitsDuring (const std::function<void()>& work);

} // namespace wrenamp::test
