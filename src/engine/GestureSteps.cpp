#include "engine/GestureSteps.h"

namespace wrenamp
{

GestureSteps::GestureSteps (juce::AudioProcessor& processorToWatch, Workspace& editHistory)
    : processor (processorToWatch), workspace (editHistory)
{
    processor.addListener (this);
}

GestureSteps::~GestureSteps()
{
    processor.removeListener (this);
}

void GestureSteps::audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int)
{
    ++held;
    if (! std::exchange (open, true))
        workspace.beginGesture();
}

void GestureSteps::audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int)
{
    held = std::max (0, held - 1);
}

void GestureSteps::finish()
{
    if (held == 0 && std::exchange (open, false))
        workspace.endGesture();
}

} // namespace wrenamp
