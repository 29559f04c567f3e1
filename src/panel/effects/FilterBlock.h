#pragma once

#include "kit/BlockFrame.h"

namespace wrenamp
{

class AmpProcessor;

/** The envelope filter. */
class FilterBlock final : public BlockFrame
{
public:
    explicit FilterBlock (AmpProcessor&);
};

} // namespace wrenamp
