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
            standIn = current;
        return false;
    }

    if (current != chosen && chosen.isNotEmpty() && ! inputs.existing.contains (chosen))
    {
        if (standIn.isEmpty())
            standIn = current;
        if (current == standIn)
            return false;
    }

    // This is the first input, or the player has plugged it in or chosen it in the desktop's settings.
    chosen = current;
    standIn.clear();
    return true;
}

} // namespace wrenamp
