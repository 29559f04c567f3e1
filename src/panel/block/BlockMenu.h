#pragma once

#include "engine/ChainStages.h"
#include "panel/block/BlockMenuKit.h"

namespace wrenamp
{
class BlockFrame;
}

namespace wrenamp::bass
{

/** Interface of a component that opens the menus of the blocks in it. */
class MenuOpener
{
public:
    virtual ~MenuOpener() = default;
    virtual void openBlockMenu (Stage) = 0;
};

/** Returns a menu with the block's power switch, settings and reset. It is empty for stages without such a menu. */
Menu buildBlockMenu (Parameters&, Stage);

/** Opens the block's menu. If one of the block's parents is a MenuOpener, it opens the menu instead. */
void showBlockMenu (Parameters&, BlockFrame&, Stage);

} // namespace wrenamp::bass
