#pragma once

#include "kit/Menu.h"
#include "kit/PresetSteps.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

class AmpProcessor;

/** Loads, saves and deletes the player's presets, and keeps track of the current one. */
class Presets
{
public:
    /** Calls `changed` after every load, save and deletion. The owner should then show model() again. */
    Presets (AmpProcessor&, std::function<void()> changed);

    mossgate::appkit::presetmenu::Model model() const;

    /** Returns the menu that a click on the preset's name opens. */
    Menu menu();

    /** Loads the next or previous preset, for the arrows beside the name. */
    void step (int direction);

    void loadDefault();

    /** Returns false and changes nothing if the file can't be read, or if it is a guitar preset in a bass edition or
        the other way round. In the second case, a message explains this if `showsMessage` is set. */
    bool loadPreset (const juce::String& name, bool showsMessage = true);

    /** Call when the sound no longer comes from a preset. */
    void clearCurrentPreset();

    /** Saves the sound under the current preset's name. Asks for a name if there is none yet, or if `askName` is set.
        Asks for confirmation before it replaces a preset that this sound does not come from. */
    void savePreset (bool askName);

private:
    juce::StringArray stored() const;
    juce::File fileOf (const juce::String& presetName) const;
    bool isStored() const;
    void askBeforeSaving (const juce::String& newName);
    void savePresetAs (const juce::String& newName);
    void revert();
    void deletePreset();
    void showFolder() const;
    void setCurrent (int newKind, const juce::String& newName);

    AmpProcessor& amp;
    const std::function<void()> onChange;
    int kind = mossgate::appkit::presetmenu::Step::defaultState;
    juce::String name { "Default" };
    int sound = 0; // Workspace::getSound() when the preset was loaded or saved

    JUCE_DECLARE_WEAK_REFERENCEABLE (Presets)
};

} // namespace wrenamp
