#include "standalone/InputWatch.h"

namespace wrenamp
{

bool InputWatch::allows (const Inputs& inputs)
{
    const auto& current = inputs.current;
    if (current.isEmpty())
        return true; // nothing comes in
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

    // The first one, or one that the player has plugged in or picked on the desktop.
    chosen = current;
    standIn.clear();
    return true;
}

} // namespace wrenamp
