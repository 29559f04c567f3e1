#pragma once

#include <string_view>

namespace nam
{

/** How deep a document from outside may nest. The parser and everything that walks its result recurse, so a text of
    brackets alone would exhaust the stack. */
inline constexpr int maxJsonDepth = 128;

/** Whether the brackets of a JSON text stay within maxJsonDepth; ask before parsing. */
[[nodiscard]] bool isJsonNestingSafe (std::string_view text) noexcept;

} // namespace nam
