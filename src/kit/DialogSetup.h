#pragma once

#include "kit/DialogBounds.h"
#include "kit/DialogOwner.h"
#include "kit/HeldKeys.h"

namespace wrenamp
{

/** Prepares a dialog before it is shown. Call after its buttons were added. */
inline void setUpDialog (juce::TopLevelWindow& dialog)
{
    mossgate::appkit::keepInPlace (dialog);
    mossgate::appkit::keepAboveOwner (dialog);
    ignoreHeldKeys (dialog);
}

} // namespace wrenamp
