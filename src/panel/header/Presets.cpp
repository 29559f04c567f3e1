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

enum MenuResult
{
    defaultItem = 1,
    saveAsItem,
    deleteItem,
    showFolderItem,
    revertItem,
    saveItem,
    firstStoredItem = 100000
};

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

void Presets::step (Step target)
{
    // Skip files that this amp can't load. Otherwise the arrow would never get past them.
    auto from = model();
    const auto direction = stepTarget (from, 1) == target ? 1 : -1;
    while (target.kind == Step::stored
           && juce::isPositiveAndBelow (target.index, static_cast<int> (from.stored.size())))
    {
        from.current = target;
        from.currentName = from.stored[static_cast<std::size_t> (target.index)];
        if (loadPreset (from.currentName, false))
            return;
        target = stepTarget (from, direction);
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

juce::PopupMenu Presets::menu() const
{
    const auto names = stored();
    const auto storedIndex = kind == Step::stored ? names.indexOf (name) : -1;

    juce::PopupMenu user;
    for (int i = 0; i < names.size(); ++i)
        user.addItem (firstStoredItem + i, names[i], true, i == storedIndex);
    if (names.isEmpty())
        user.addItem (-1, "(none saved yet)", false);

    juce::PopupMenu all;
    all.addItem (defaultItem, "Default", true, kind == Step::defaultState);
    all.addSeparator();
    all.addSectionHeader ("Factory");
    all.addItem (-1, "(none yet)", false);
    all.addSeparator();
    all.addSubMenu ("User", user, true, nullptr, storedIndex >= 0);
    all.addSeparator();
    all.addItem (revertItem, "Revert to " + quoted (name), amp.workspace.isModified());
    all.addItem (saveItem, "Save", storedIndex >= 0);
    all.addItem (saveAsItem, "Save as...");
    all.addItem (deleteItem, "Delete " + quoted (name), storedIndex >= 0);
    all.addItem (showFolderItem, "Show the presets folder");
    return all;
}

void Presets::choose (int menuResult)
{
    switch (menuResult)
    {
    case defaultItem:
        return loadDefault();
    case revertItem:
        if (kind == Step::stored)
            loadPreset (name);
        else
            loadDefault();
        return;
    case saveItem:
    case saveAsItem:
        return savePreset (menuResult == saveAsItem);
    case deleteItem:
        return deletePreset();
    case showFolderItem:
        if (! platform::openFolder (presets::presetsFolder (amp.product.codeName)))
            tellFailure ("Not shown", "The folder could not be opened.");
        return;
    default:
        loadPreset (stored()[menuResult - firstStoredItem]);
    }
}

} // namespace wrenamp
