#pragma once

#include "kit/BlockFrame.h"

namespace wrenamp
{

class AmpProcessor;

/** The chorus. */
class ChorusBlock final : public BlockFrame
{
public:
    explicit ChorusBlock (AmpProcessor&);
};

} // namespace wrenamp
