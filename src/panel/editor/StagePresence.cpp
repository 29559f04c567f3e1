#include "panel/editor/StagePresence.h"

#include "engine/AmpProcessor.h"
#include "kit/Drawing.h"

#include <algorithm>
#include <cmath>

namespace wrenamp
{

bool isStageOffered (const Product& product, Stage stage)
{
    const auto isBass = product.isBass();
    const std::pair<Stage, bool> optional[] = {
        { Stage::comp, isBass || product.hasCompressor },
        { Stage::octave, isBass || product.hasOctave },
        { Stage::drive, ! isBass && product.hasDrive },
        { Stage::phaser, ! isBass && product.hasPhaser },
        { Stage::envelope, isBass },
        { Stage::chorus, isBass },
    };
    for (const auto& [name, isOffered] : optional)
        if (stage == name)
            return isOffered;
    return true;
}

bool isStagePresent (const AmpProcessor& amp, Stage stage)
{
    if (! isStageOffered (amp.product, stage))
        return false;
    const auto* const id = chainStages[static_cast<std::size_t> (stage)].presenceParameter;
    const auto* const presence = id != nullptr ? amp.parameters.getParameter (id) : nullptr;
    return presence == nullptr || presence->getValue() > 0.5f;
}

int designWidth (const AmpProcessor& amp)
{
    const auto widthOf = [&] (Stage stage, int width) { return isStagePresent (amp, stage) ? width : 0; };
    if (! amp.product.isBass())
        return (isStagePresent (amp, Stage::comp) ? 1214 : 880) + widthOf (Stage::drive, 224);

    const auto topRow = 414 + widthOf (Stage::octave, 258) + widthOf (Stage::envelope, 258);
    const auto bottomRow = 94 + widthOf (Stage::chorus, 250) + cabinetMinWidth() + widthOf (Stage::delay, 250)
                           + widthOf (Stage::reverb, 250);
    const auto wider = std::max (topRow, bottomRow);
    return wider < 785 ? 880 : wider + 96;
}

int cabinetMinWidth()
{
    // Its widest line of text, with the controls beside it.
    static const auto width = static_cast<int> (
        std::ceil (trackedTextWidth ("5000ms  |  192.0kHz  |  32-bit  |  stereo", makePlainFont (13.0f), 0.0f)));
    return std::max (226, width + 94);
}

} // namespace wrenamp
