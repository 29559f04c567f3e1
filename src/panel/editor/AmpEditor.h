#pragma once

#include "panel/editor/FaceplateView.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <functional>

namespace wrenamp
{

class AmpEditor;

/** What the program adds to its window, and tools leave out. */
struct EditorHooks
{
    std::function<void (juce::PopupMenu&)> addInputs; // the sound device's inputs, to the menu of the input column
    std::function<void (AmpEditor&)> opened;          // the window's content is complete
};

/** The whole content of the program's window. */
class AmpEditor final : public juce::AudioProcessorEditor
{
public:
    AmpEditor (AmpProcessor&, EditorHooks);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    EditorHooks hooks;
    FaceplateView faceplate;
};

} // namespace wrenamp
