#pragma once

#include <functional>

namespace wrenamp::test
{

/** How often `work` asks for memory or gives some back on this thread, directly or inside a library. What the audio
    thread runs must come out at 0. */
[[nodiscard]] int heapCallsDuring (const std::function<void()>& work);

} // namespace wrenamp::test
