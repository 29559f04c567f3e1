#pragma once

#include <string>
#include <string_view>

namespace mossgate::rigplayer
{

/** Returns the text without leading and trailing white space. Only ASCII characters count as white space, so UTF-8
    stays intact. */
inline std::string trim (std::string_view text)
{
    constexpr auto blanks = " \t\n\v\f\r";
    const auto first = text.find_first_not_of (blanks);
    return first == text.npos ? std::string()
                              : std::string (text.substr (first, text.find_last_not_of (blanks) - first + 1));
}

} // namespace mossgate::rigplayer
