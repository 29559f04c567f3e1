#include "panel/amp/StripSwitches.h"

#include "kit/Drawing.h"

#include <algorithm>
#include <cmath>

namespace wrenamp
{
namespace
{

/** Returns the left edge of the aligned tracks: right of the widest caption and first option. */
float trackStart (const std::vector<ToggleSwitch*>& toggles)
{
    auto start = 0.0f;
    for (const auto* toggle : toggles)
        start = std::max (start, toggle->preferredWidth());
    return start;
}

} // namespace

int stackWidth (const std::vector<ToggleSwitch*>& toggles)
{
    auto lastOption = 0.0f; // at the right of the track
    for (const auto* toggle : toggles)
    {
        const auto& options = toggle->getOptions();
        lastOption = std::max (lastOption, trackedTextWidth (options[options.size() - 1], switchLabelFont(), 0.0f));
    }
    return juce::roundToInt (std::ceil (trackStart (toggles) + 40.0f + lastOption + 3.0f)) + 2;
}

void placeStack (const std::vector<ToggleSwitch*>& toggles, juce::Rectangle<int> area)
{
    const auto rowHeight = area.getHeight() / std::max (static_cast<int> (toggles.size()), 1);
    for (auto* toggle : toggles)
    {
        toggle->widthOverride = trackStart (toggles);
        toggle->setBounds (area.removeFromTop (rowHeight));
    }
}

} // namespace wrenamp
