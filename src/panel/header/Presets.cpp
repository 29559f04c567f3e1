#include "panel/header/Presets.h"

#include "engine/AmpProcessor.h"
#include "engine/StateTree.h"
#include "kit/Tell.h"
#include "kit/TextPrompt.h"
#include "kit/WhileAlive.h"
#include "panel/header/PresetFiles.h"
#include "platform/OwnFiles.h"
#include "platform/Platform.h"

namespace wrenamp
{
namespace
{

using mossgate::appkit::presetmenu::Step;

void tellFailure (const juce::String& title, const juce::String& message)
{
    juce::AlertWindow::showMessageBoxAsync (juce::MessageBoxIconType::WarningIcon, title, message, "OK");
}

juce::String quoted (const juce::String& text)
{
    return "\"" + text + "\"";
}

} // namespace

Presets::Presets (AmpProcessor& processor, std::function<void()> changed)
    : amp (processor), onChange (std::move (changed))
{
}

juce::StringArray Presets::stored() const
{
    return presets::listPresetFiles (amp.product.codeName);
}

juce::File Presets::fileOf (const juce::String& presetName) const
{
    return presets::presetFile (amp.product.codeName, presetName);
}

bool Presets::isStored() const
{
    return kind == Step::stored && stored().contains (name);
}

mossgate::appkit::presetmenu::Model Presets::model() const
{
    mossgate::appkit::presetmenu::Model shown;
    for (const auto& preset : stored())
        shown.stored.push_back (preset);
    shown.current = { kind };
    shown.currentName = name;
    shown.modified = amp.workspace.isModified();
    return shown;
}

void Presets::show (int newKind, const juce::String& newName)
{
    kind = newKind;
    name = newName;
    sound = amp.workspace.getSound();
    tell (onChange);
}

void Presets::step (int direction)
{
    auto from = model();
    auto target = stepTarget (from, direction);
    while (target.kind == Step::stored)
    {
        from.current = target;
        from.currentName = from.stored[static_cast<std::size_t> (target.index)];
        if (loadPreset (from.currentName, false))
            return;
        target = stepTarget (from, direction); // skip a file that this amp can't load
    }
    if (target.kind == Step::defaultState)
        loadDefault();
}

void Presets::clearCurrentPreset()
{
    show (Step::defaultState, "Default");
}

void Presets::loadDefault()
{
    amp.resetToDefault();
    amp.workspace.markSaved();
    clearCurrentPreset();
}

bool Presets::loadPreset (const juce::String& wanted, bool tellsRefusal)
{
    const auto tree = readStateText (platform::readText (fileOf (wanted)).value_or (juce::String()));
    switch (amp.loadPreset (tree, wanted))
    {
    case AmpProcessor::PresetResult::loaded:
        show (Step::stored, wanted);
        return true;
    case AmpProcessor::PresetResult::otherKindOfAmp:
        if (tellsRefusal)
            tellFailure ("Not loaded",
                         wanted + "\n\nThis preset is another amp's: "
                             + (amp.product.isBass() ? "a guitar amp's." : "a bass amp's."));
        break;
    case AmpProcessor::PresetResult::notAPreset:
        break;
    }
    return false;
}

void Presets::savePreset (bool askName)
{
    if (! askName && isStored())
        return askBeforeSaving (name);

    mossgate::appkit::textPrompt (
        "Save preset", name, whileAlive (*this, [this] (const juce::String& newName) { askBeforeSaving (newName); }));
}

void Presets::askBeforeSaving (const juce::String& newName)
{
    const auto file = fileOf (newName);
    const auto isOwnFile = kind == Step::stored && file == fileOf (name) && sound == amp.workspace.getSound();
    if (! file.existsAsFile() || isOwnFile)
        return savePresetAs (newName);

    const auto options =
        juce::MessageBoxOptions()
            .withIconType (juce::MessageBoxIconType::QuestionIcon)
            .withTitle ("Save preset")
            .withMessage (quoted (file.getFileNameWithoutExtension()) + " is there already. Replace it?")
            .withButton ("Replace")
            .withButton ("Cancel");
    const auto answer = [this, newName] (int result)
    {
        if (result == 1)
            savePresetAs (newName);
    };
    juce::AlertWindow::showAsync (options, whileAlive (*this, answer));
}

void Presets::savePresetAs (const juce::String& newName)
{
    const auto file = fileOf (newName);
    if (file == juce::File())
        return;

    if (! platform::replaceText (file, amp.writePreset()))
        return tellFailure ("Not saved", newName + "\n\nThe preset could not be written to " + file.getFullPathName());

    amp.workspace.markSaved();
    show (Step::stored, file.getFileNameWithoutExtension()); // some typed characters may be missing in the file name
}

void Presets::deletePreset()
{
    if (! platform::moveToTrash (fileOf (name)))
        return tellFailure ("Not deleted", name + "\n\nThe preset's file could not be removed.");
    clearCurrentPreset();
}

void Presets::revert()
{
    if (kind == Step::stored)
        loadPreset (name);
    else
        loadDefault();
}

void Presets::showFolder() const
{
    if (! platform::openFolder (presets::presetsFolder (amp.product.codeName)))
        tellFailure ("Not shown", "The folder could not be opened.");
}

Menu Presets::menu()
{
    const auto names = stored();
    const auto isCurrentStored = kind == Step::stored && names.contains (name);
    Menu all;

    // The items store the names, because the folder may change while the menu is open.
    juce::PopupMenu user;
    for (const auto& preset : names)
        all.addTo (user, preset, isCurrentStored && preset == name, [this, preset] { loadPreset (preset); });
    if (names.isEmpty())
        user.addItem (-1, "(none saved yet)", false);

    all.add ("Default", kind == Step::defaultState, [this] { loadDefault(); });
    all.menu.addSeparator();
    all.menu.addSectionHeader ("Factory");
    all.menu.addItem (-1, "(none yet)", false);
    all.menu.addSeparator();
    all.menu.addSubMenu ("User", user, true, nullptr, isCurrentStored);
    all.menu.addSeparator();

    const auto addIf = [&all] (bool enabled, const juce::String& text, std::function<void()> action)
    { all.add (text, false, std::move (action), theme::tx, enabled); };
    addIf (amp.workspace.isModified(), "Revert to " + quoted (name), [this] { revert(); });
    addIf (isCurrentStored, "Save", [this] { savePreset (false); });
    addIf (true, "Save as...", [this] { savePreset (true); });
    addIf (isCurrentStored, "Delete " + quoted (name), [this] { deletePreset(); });
    addIf (true, "Show the presets folder", [this] { showFolder(); });
    return all;
}

} // namespace wrenamp
