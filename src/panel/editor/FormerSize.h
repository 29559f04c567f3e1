#pragma once

#include <juce_graphics/juce_graphics.h>

#include <cstdlib>
#include <optional>
#include <utility>

namespace wrenamp
{

/** Remembers the size of the content from before the desktop maximised or tiled the window. */
class FormerSize
{
public:
    using Size = juce::Point<int>;

    /** Call for every new size. `isByDesktop` says that the editor did not choose it, `contentFits` that the content
        fills it without margins. Returns the former size when the desktop has just restored it and the content, which
        has changed in the meantime, no longer fits. */
    std::optional<Size> findOutgrownSize (Size size, bool isByDesktop, bool contentFits) noexcept
    {
        const auto last = std::exchange (current, size);
        const auto didFit = std::exchange (fits, contentFits);

        // When a maximised window requests another size, the desktop sets the same one again.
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
    /** The tolerance is the height of JUCE's notification bar, which may have appeared or disappeared in between. */
    static bool isAlike (Size a, Size b) noexcept { return a.x == b.x && std::abs (a.y - b.y) <= 30; }

    Size current, given, former; // `given` by the desktop, in place of `former`
    bool fits = false;
};

} // namespace wrenamp
