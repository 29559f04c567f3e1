#pragma once

#include <memory>

/** The blocks of the faceplate that are made of rails, set up and ready to place. */
namespace wrenamp
{

class AmpProcessor;
class GuardBlock;

std::unique_ptr<GuardBlock> makeGateBlock (AmpProcessor&);
std::unique_ptr<GuardBlock> makeLimiterBlock (AmpProcessor&);

/** Only for editions that have an octave. */
std::unique_ptr<GuardBlock> makeOctaveBlock (AmpProcessor&);

} // namespace wrenamp
