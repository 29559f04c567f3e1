#pragma once

#include "kit/BlockFrame.h"

namespace wrenamp
{

class AmpProcessor;

/** The compressor. */
class CompBlock final : public BlockFrame
{
public:
    explicit CompBlock (AmpProcessor&);
};

} // namespace wrenamp
