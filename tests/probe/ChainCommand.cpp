#include "probe/Probe.h"

namespace wrenamp::probe
{

juce::var runChain (const Arguments&)
{
    throw Refusal ("not built yet");
}

} // namespace wrenamp::probe
