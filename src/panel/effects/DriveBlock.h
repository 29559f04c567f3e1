#pragma once

#include "kit/BlockFrame.h"

namespace wrenamp
{

class AmpProcessor;

/** The drive pedal. */
class DriveBlock final : public BlockFrame
{
public:
    explicit DriveBlock (AmpProcessor&);
};

} // namespace wrenamp
