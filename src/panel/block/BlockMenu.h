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

/** The settings of a stage's block that have no control of their own. The menu of a block that has none is empty. */
Menu buildBlockMenu (Parameters&, Stage);

/** Asks the opener above the block; without one the menu opens at the block. */
void showBlockMenu (Parameters&, BlockFrame&, Stage);

} // namespace wrenamp::bass
