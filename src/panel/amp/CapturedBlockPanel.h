#pragma once

#include "kit/BlockFrame.h"

namespace wrenamp
{

class AmpProcessor;

/** The amplifier: its device, the device's controls, and what it does to the sound. */
class CapturedBlockPanel final : public BlockFrame
{
public:
    explicit CapturedBlockPanel (AmpProcessor&);

    /** Builds the controls anew, after devices were added or removed. */
    void rebuildFace() {}

    /** The equaliser strip stands above the scope, not below it. */
    void setEqRowOnTop (bool) {}

    /** Closes the enlarged view. False when there was none. */
    bool closeTheater() { return false; }
};

} // namespace wrenamp
