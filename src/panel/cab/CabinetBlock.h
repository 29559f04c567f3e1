#pragma once

#include "kit/BlockFrame.h"

namespace wrenamp
{

class AmpProcessor;

/** What the guitar is heard through. */
class CabinetBlock final : public BlockFrame
{
public:
    explicit CabinetBlock (AmpProcessor&);

    /** To the next (1) or previous (-1) cabinet, around both ends. */
    void stepSlot (int) {}

    /** A right-click on the picture opens the block's own menu. */
    void pictureMenuIsBlockMenu() {}
};

} // namespace wrenamp
