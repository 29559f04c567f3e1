#pragma once

#include <memory>

/** Factory functions for the faceplate blocks that consist of vertical rails. */
namespace wrenamp
{

class AmpProcessor;
class GuardBlock;

std::unique_ptr<GuardBlock> makeGateBlock (AmpProcessor&);
std::unique_ptr<GuardBlock> makeLimiterBlock (AmpProcessor&);

/** Only for editions that have an octave. */
std::unique_ptr<GuardBlock> makeOctaveBlock (AmpProcessor&);

} // namespace wrenamp
