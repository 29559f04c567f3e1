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

void GestureSteps::audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index)
{
    held.insert (index);
    if (! std::exchange (open, true))
        workspace.beginGesture();
}

void GestureSteps::audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index)
{
    held.erase (index);
}

void GestureSteps::finish()
{
    // A window that closes under the hand never tells that it let go.
    const auto hasWindow = processor.getActiveEditor() != nullptr;
    if (std::exchange (hadWindow, hasWindow) && ! hasWindow)
        held.clear();

    if (held.empty() && std::exchange (open, false))
        workspace.endGesture();
}

} // namespace wrenamp
