#pragma once

#include "engine/TreeWatch.h"
#include "engine/Workspace.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <set>

namespace wrenamp
{

/** Makes one undo step of each gesture on a parameter, however long the hand rests in it. Gestures that follow each
    other at once are one step too: a choice in a menu may set several parameters. Also tells the workspace when there
    is nothing new to look at. */
class GestureSteps final : private juce::AudioProcessorListener
{
public:
    GestureSteps (juce::AudioProcessorValueTreeState&, Workspace&);
    ~GestureSteps() override;

    /** On each tick, when everything has followed the parameters: what was let go becomes a step. */
    void finish();

private:
    // A parameter reaches the tree only when somebody copies it, and may change on any thread.
    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override { live.changed = true; }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override {}
    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index) override;
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index) override;

    juce::AudioProcessor& processor;
    Workspace& workspace;
    std::set<int> held; // the parameters that are in somebody's hand
    bool open = false;
    bool hadWindow = false;
    TreeWatch live;
};

} // namespace wrenamp
