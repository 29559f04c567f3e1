#pragma once

#include "panel/block/BlockMenuKit.h"

namespace wrenamp
{
class BlockFrame;
}

namespace wrenamp::bass
{

/** Whoever shows the blocks' menus, so that a block's right-click and other ways to its menu open the same one. */
class MenuOpener
{
public:
    virtual ~MenuOpener() = default;
    virtual void openBlockMenu (const juce::String& blockName) = 0;
};

/** The settings of a block that have no control of their own. Blocks go by their names in chainStages; the menu of a
    block that has none is empty. */
Menu buildBlockMenu (Parameters&, const juce::String& blockName);

/** Asks the opener above the block; without one the menu opens at the block. */
void showBlockMenu (Parameters&, BlockFrame&, const juce::String& blockName);

} // namespace wrenamp::bass
