#pragma once

#include <juce_graphics/juce_graphics.h>

#include <cstdlib>
#include <optional>
#include <utility>

namespace wrenamp
{

/** Remembers how large the content was before the desktop maximised its window or put it beside another one. */
class FormerSize
{
public:
    using Size = juce::Point<int>;

    /** Takes each size that the content gets, whether the desktop chose it, and whether the content fills it. Returns
       the former size when the desktop has just given it back, and the content no longer fits there. */
    std::optional<Size> outgrownIn (Size size, bool isByDesktop, bool contentFits) noexcept
    {
        const auto last = std::exchange (current, size);
        const auto didFit = std::exchange (fits, contentFits);

        // A maximised window that asks for another size gets the same one again.
        if (size == last || isAlike (size, given) || ! isByDesktop)
            return {};

        if (isAlike (size, former))
        {
            given = {};
            const auto before = std::exchange (former, {});
            return contentFits ? std::nullopt : std::optional (before);
        }
        if (didFit)
            former = last;
        given = size;
        return {};
    }

private:
    /** The bar below the window's title may have come or gone meanwhile. */
    static bool isAlike (Size a, Size b) noexcept { return a.x == b.x && std::abs (a.y - b.y) <= 30; }

    Size current, given, former;
    bool fits = false;
};

} // namespace wrenamp
