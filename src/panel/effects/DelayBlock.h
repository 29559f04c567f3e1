#pragma once

#include "kit/BlockFrame.h"

namespace wrenamp
{

class AmpProcessor;

/** The echoes. */
class DelayBlock final : public BlockFrame
{
public:
    explicit DelayBlock (AmpProcessor&);
};

} // namespace wrenamp
