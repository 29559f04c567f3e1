#pragma once

#include "engine/TreeWatch.h"
#include "engine/Workspace.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <set>

namespace wrenamp
{

/** Makes each gesture on a parameter one undo step, however long it lasts. Gestures between two ticks form a single
    step, because a menu item may set several parameters. Also tells the workspace about changes of the live state. */
class GestureSteps final : private juce::AudioProcessorListener
{
public:
    GestureSteps (juce::AudioProcessorValueTreeState&, Workspace&);
    ~GestureSteps() override;

    /** Call at each tick, after the parameters were applied. Completes the undo step when all gestures have ended. */
    void finish();

private:
    // Any thread. Listening to the tree is not enough, because JUCE writes parameter values into it only when the tree
    // is copied.
    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override { live.changed = true; }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override {}
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index) override;
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index) override;

    juce::AudioProcessor& processor;
    Workspace& workspace;
    std::set<int> openGestures; // parameters with a gesture under way
    bool isStepOpen = false;
    bool hadWindow = false;
    TreeWatch live;
};

} // namespace wrenamp
