#pragma once

#include <functional>

namespace wrenamp::test
{

/** Runs `work` and returns how many times it allocates or frees heap memory on the calling thread, including calls
    inside libraries. Must be 0 for everything that the audio thread runs. */
[[nodiscard]] int heapCallsDuring (const std::function<void()>& work);

} // namespace wrenamp::test
