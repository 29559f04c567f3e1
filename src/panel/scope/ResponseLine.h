#pragma once

#include "kit/Drawing.h"
#include "panel/scope/EqResponse.h"

#include <juce_graphics/juce_graphics.h>

#include <vector>

namespace wrenamp
{

/** The equaliser's response from 20 Hz to 20 kHz, with one point per pixel. It is computed only when a control or the
    width has changed, not for every frame. */
class ResponseLine
{
public:
    explicit ResponseLine (EqResponse& responseToShow) : response (responseToShow) {}

    /** Returns whether the line has changed. */
    bool update (int width);

    /** In dB, from left to right. */
    const std::vector<float>& getLevels() const noexcept { return levels; }

private:
    EqResponse& response;
    int revision = -1;
    std::vector<float> levels;
};

/** Returns the line as a path. `yOf` returns the y coordinate of a level. */
template <typename YOf>
juce::Path pathOf (const std::vector<float>& levels, float left, const YOf& yOf)
{
    juce::Path line;
    line.preallocateSpace (3 * static_cast<int> (levels.size()));
    for (std::size_t i = 0; i < levels.size(); ++i)
        lineTo (line, { left + static_cast<float> (i), yOf (levels[i]) }, i == 0);
    return line;
}

} // namespace wrenamp
