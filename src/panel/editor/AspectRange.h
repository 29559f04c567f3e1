#pragma once

#include "panel/editor/WindowShape.h"

namespace wrenamp
{

/** Limits size and aspect ratio while the player drags the window's border. The desktop may still set any size, for
    example when it maximises the window. */
class AspectRange final : public juce::ComponentBoundsConstrainer
{
public:
    void setShape (const WindowShape&);
    void checkBounds (juce::Rectangle<int>& bounds,
                      const juce::Rectangle<int>& previous,
                      const juce::Rectangle<int>& limits,
                      bool top,
                      bool left,
                      bool bottom,
                      bool right) override;

private:
    double narrowest = 1.0, widest = 2.0;
};

} // namespace wrenamp
