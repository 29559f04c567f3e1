#pragma once

#include "kit/PresetSteps.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** The player's named sounds, and which of them plays. */
class Presets
{
public:
    /** Tells of every change, so that the owner shows the model anew. */
    Presets (AmpProcessor&, std::function<void()> changed);

    mossgate::appkit::presetmenu::Model model() const;

    /** The menu under the preset's name, and what its results do. */
    juce::PopupMenu menu() const;
    void choose (int menuResult);

    /** To a neighbour, with the arrows beside the name. */
    void step (mossgate::appkit::presetmenu::Step);

    void loadDefault();
    /** False when its file cannot be read or holds another kind of amp's sound, which the player is told; then nothing
        has changed. */
    bool loadPreset (const juce::String& name, bool tellsRefusal = true);

    /** The sound comes from no preset any more. */
    void forget();

    /** Stores the sound under its present name, or asks for one where it has none yet. Asks as well before another
        sound takes the place of the one that was loaded or saved under that name. */
    void savePreset (bool askName);

private:
    juce::StringArray stored() const;
    juce::File fileOf (const juce::String& presetName) const;
    bool isStored() const;
    void askBeforeSaving (const juce::String& newName);
    void savePresetAs (const juce::String& newName);
    void deletePreset();
    void show (int newKind, const juce::String& newName);

    AmpProcessor& amp;
    const std::function<void()> onChange;
    int kind = mossgate::appkit::presetmenu::Step::defaultState;
    juce::String name { "Default" };
    int sound = 0; // of the workspace, which was loaded or saved under the name

    JUCE_DECLARE_WEAK_REFERENCEABLE (Presets)
};

} // namespace wrenamp
