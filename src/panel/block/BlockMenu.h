#pragma once

#include "engine/ChainStages.h"
#include "panel/block/BlockMenuKit.h"

namespace wrenamp
{
class BlockFrame;
}

namespace wrenamp::bass
{

/** Opens the blocks' menus. Implemented by their parent, so that every way to a block's menu opens the same one. */
class MenuOpener
{
public:
    virtual ~MenuOpener() = default;
    virtual void openBlockMenu (Stage) = 0;
};

/** Returns a menu with the block's power switch, settings and reset. It is empty for stages without such a menu. */
Menu buildBlockMenu (Parameters&, Stage);

/** Opens the block's menu through the MenuOpener among its parents, or at the block if there is none. */
void showBlockMenu (Parameters&, BlockFrame&, Stage);

} // namespace wrenamp::bass
