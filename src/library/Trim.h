#pragma once

#include <string>
#include <string_view>

namespace mossgate::rigplayer
{

/** The text without the white space around it. Bytes beyond ASCII are never white space, so UTF-8 stays whole. */
inline std::string trim (std::string_view text)
{
    constexpr auto blanks = " \t\n\v\f\r";
    const auto first = text.find_first_not_of (blanks);
    return first == text.npos ? std::string()
                              : std::string (text.substr (first, text.find_last_not_of (blanks) - first + 1));
}

} // namespace mossgate::rigplayer
