#pragma once

#include <cstddef>
#include <string_view>

namespace nam
{

/** How deep a document from outside may nest. The parser and everything that walks its result recurse, so a text of
    brackets alone would exhaust the stack. */
inline constexpr int maxJsonDepth = 128;

/** How many brackets and quotation marks a document from outside may have: twice those of a pack of 5,000 captures.
   Each pair becomes an object of many times its size, and a parser that runs out of memory ends the program. */
inline constexpr int maxJsonMarks = 500000;

/** Whether a JSON text stays within these limits, and has no more commas than values are expected; ask before parsing.
 */
[[nodiscard]] bool isJsonSafeToParse (std::string_view text, std::ptrdiff_t mostValues = maxJsonMarks) noexcept;

} // namespace nam
