#pragma once

#include "engine/ChainStages.h"

namespace wrenamp
{

class AmpProcessor;

/** Whether the stage stands on the faceplate: the player may leave some of them out. */
bool isStagePresent (const AmpProcessor&, Stage);

/** The narrowest content that has room for all present blocks. */
int designWidth (const AmpProcessor&);

/** What the cabinet needs beside its neighbours. */
int cabinetMinWidth();

} // namespace wrenamp
