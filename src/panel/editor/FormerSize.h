#pragma once

#include <juce_graphics/juce_graphics.h>

#include <utility>

namespace wrenamp
{

/** Remembers how large the window was before the desktop maximised it or put it beside another one. */
class FormerSize
{
public:
    using Size = juce::Point<int>;

    /** Takes each size that the window gets, whether the desktop chose it, and whether the content fills it. True when
        the desktop has given the former size back, and the content no longer fits there. */
    bool comesBackIn (Size size, bool isByDesktop, bool contentFits) noexcept
    {
        const auto last = std::exchange (current, size);
        const auto didFit = std::exchange (fits, contentFits);
        // A maximised window that asks for another size gets the same one again.
        if (size == last || size == given || ! isByDesktop)
            return false;

        if (size == former)
        {
            former = given = {};
            return ! contentFits;
        }
        if (didFit)
            former = last;
        given = size;
        return false;
    }

private:
    Size current, given, former;
    bool fits = false;
};

} // namespace wrenamp
