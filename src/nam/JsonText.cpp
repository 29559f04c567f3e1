#include "nam/JsonText.h"

#include <algorithm>
#include <cstddef>

namespace nam
{

bool isJsonSafeToParse (std::string_view text, std::ptrdiff_t mostValues) noexcept
{
    const auto isMark = [] (char c) { return c == '"' || c == '[' || c == ']' || c == '{' || c == '}'; };
    if (std::count_if (text.begin(), text.end(), isMark) > maxJsonMarks
        || std::count (text.begin(), text.end(), ',') > mostValues)
        return false;

    int depth = 0;
    bool inString = false;

    for (std::size_t i = 0; i < text.size(); ++i)
    {
        const auto c = text[i];
        if (inString)
        {
            if (c == '\\')
                ++i;
            else if (c == '"')
                inString = false;
        }
        else if (c == '"')
            inString = true;
        else if (c == '[' || c == '{')
        {
            if (++depth > maxJsonDepth)
                return false;
        }
        else if (c == ']' || c == '}')
            depth = std::max (0, depth - 1);
    }

    return true;
}

} // namespace nam
