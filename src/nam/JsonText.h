#pragma once

#include <cstddef>
#include <string_view>

namespace nam
{

/** Maximum nesting depth of a document from outside. The parser and all code that walks the result are recursive, so
    deeper nesting could exhaust the stack. */
inline constexpr int max_json_depth = 128;

/** Maximum number of brackets and quotation marks in a document from outside, twice as many as a pack of 5,000 captures
    has. Each pair becomes a much larger object, and running out of memory while parsing would terminate the program. */
inline constexpr int max_json_marks = 500000;

/** Returns whether a JSON text stays within these limits and has at most `max_values` commas. Call before parsing. */
[[nodiscard]] bool is_json_safe_to_parse (std::string_view text, std::ptrdiff_t max_values = max_json_marks) noexcept;

} // namespace nam
