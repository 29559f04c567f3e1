#include "panel/editor/AmpEditor.h"

#include "engine/AmpProcessor.h"
#include "engine/ParameterIds.h"
#include "kit/Tell.h"
#include "tables/Palette.h"

namespace wrenamp
{

AmpEditor::AmpEditor (AmpProcessor& amp, EditorHooks programHooks)
    : AudioProcessorEditor (amp), hooks (std::move (programHooks)), faceplate (amp)
{
    addAndMakeVisible (faceplate);
    setSize (884, 530);
    tell<AmpEditor&> (hooks.opened, *this);
}

void AmpEditor::paint (juce::Graphics& g)
{
    g.fillAll (theme::ground);
}

void AmpEditor::resized()
{
    faceplate.setBounds (getLocalBounds());
}

} // namespace wrenamp
