#pragma once

#include "kit/BlockFrame.h"

namespace wrenamp
{

class AmpProcessor;

/** The room. */
class ReverbBlock final : public BlockFrame
{
public:
    explicit ReverbBlock (AmpProcessor&);
};

} // namespace wrenamp
