#pragma once

#include <functional>

namespace wrenamp::test
{

/** Runs `work` and returns how often the calling thread allocates or frees heap memory in it, also inside libraries.
    Must be 0 for everything that the audio thread runs. */
[[nodiscard]] int heapCallsDuring (const std::function<void()>& work);

} // namespace wrenamp::test
