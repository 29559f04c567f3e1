#pragma once

#include "engine/ChainStages.h"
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
    virtual void openBlockMenu (Stage) = 0;
};

/** A block's switch, its settings and their reset. Empty for a stage whose block has another menu, or none. */
Menu buildBlockMenu (Parameters&, Stage);

/** Asks the opener above the block; without one the menu opens at the block. */
void showBlockMenu (Parameters&, BlockFrame&, Stage);

} // namespace wrenamp::bass
