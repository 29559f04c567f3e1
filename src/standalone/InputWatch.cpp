#include "standalone/InputWatch.h"

namespace wrenamp
{

bool InputWatch::allows (const Inputs& inputs)
{
    const auto& current = inputs.current;
    if (current.isEmpty())
        return true; // no input, so nothing to mute
    if (inputs.isOwnSound)
    {
        if (chosen.isNotEmpty() && ! inputs.existing.contains (chosen))
            replacement = current;
        return false;
    }

    if (current != chosen && chosen.isNotEmpty() && ! inputs.existing.contains (chosen))
    {
        if (replacement.isEmpty())
            replacement = current;
        if (current == replacement)
            return false;
    }

    // This is the first input, or the player has plugged it in or chosen it in the desktop's settings.
    chosen = current;
    replacement.clear();
    return true;
}

} // namespace wrenamp
