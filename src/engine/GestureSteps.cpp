#include "engine/GestureSteps.h"

namespace wrenamp
{

GestureSteps::GestureSteps (juce::AudioProcessorValueTreeState& parameters, Workspace& editHistory)
    : processor (parameters.processor), workspace (editHistory), live (parameters.state)
{
    processor.addListener (this);
    workspace.takeLiveChange = [this] { return live.changed.exchange (false); };
}

GestureSteps::~GestureSteps()
{
    workspace.takeLiveChange = nullptr;
    processor.removeListener (this);
}

void GestureSteps::audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index)
{
    held.insert (index);
    if (! std::exchange (isStepOpen, true))
        workspace.beginGesture();
}

void GestureSteps::audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index)
{
    held.erase (index);
}

void GestureSteps::finish()
{
    // A window that closes during a gesture never reports its end.
    const auto hasWindow = processor.getActiveEditor() != nullptr;
    if (std::exchange (hadWindow, hasWindow) && ! hasWindow)
        held.clear();

    if (held.empty() && std::exchange (isStepOpen, false))
        workspace.endGesture();
}

} // namespace wrenamp
