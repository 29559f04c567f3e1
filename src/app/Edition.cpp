#include "engine/AmpProcessor.h"
#include "engine/GuitarEdition.h"

/** The framework asks here for the processor that this program plays. */
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter()
{
    static const auto edition = wrenamp::guitarEdition();
    return new wrenamp::AmpProcessor (edition);
}
