#pragma once

#include "dsp/Equaliser.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace wrenamp::eq
{

/** The live values of the player's equaliser. */
Parameters liveParameters (const juce::AudioProcessorValueTreeState&);

} // namespace wrenamp::eq
