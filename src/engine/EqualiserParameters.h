#pragma once

#include "dsp/Equaliser.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace wrenamp::eq
{

/** Returns pointers to the live values of the equaliser's parameters. */
Parameters liveParameters (const juce::AudioProcessorValueTreeState&);

} // namespace wrenamp::eq
