#include "panel/pages/LibraryParts.h"

#include "kit/FileDialog.h"
#include "tables/Palette.h"

namespace wrenamp
{
namespace
{

/** Returns whether the player has confirmed the file chooser without selecting anything. The chooser's result is then
    the folder that it displays. A folder that the player has opened counts as selected. The home folder and its parents
    never do, since nobody wants to import everything in them. */
bool isNothingSelected (const juce::File& result, const juce::File& initialFolder)
{
    const auto home = juce::File::getSpecialLocation (juce::File::userHomeDirectory);
    return result == initialFolder || result == home || home.isAChildOf (result);
}

/** The folder that the file chooser displays at first. Cleared when the player opens another folder, from which the
    initial one can be selected on purpose. */
struct InitialFolder final : juce::FileBrowserListener
{
    void selectionChanged() override {}
    void fileClicked (const juce::File&, const juce::MouseEvent&) override {}
    void fileDoubleClicked (const juce::File&) override {}
    void browserRootChanged (const juce::File&) override { folder = juce::File(); }

    juce::File folder;
};

} // namespace

void paintListBackground (juce::Graphics& g, juce::Rectangle<int> list, bool filesOver)
{
    const auto area = list.toFloat();
    const auto frame = area.withTrimmedRight (1.0f).withTrimmedBottom (1.0f);
    g.setColour (theme::bezel);
    g.fillRoundedRectangle (frame, 5.0f);
    g.setColour (filesOver ? theme::orange : theme::hair2);
    g.drawRoundedRectangle (frame.translated (0.5f, 0.5f), 5.0f, filesOver ? 1.5f : 1.0f);
}

ListButton::ListButton (juce::Component& parent, const juce::String& label, std::function<void()> onClick)
    : item (label)
{
    item.theme.textDim = theme::txDim;
    item.theme.text = theme::tx;
    item.onClick = std::move (onClick);
    // Otherwise a second Return after typing a folder's name would press the button again.
    item.setMouseClickGrabsKeyboardFocus (false);
    parent.addAndMakeVisible (item);
}

void ListButton::place (juce::Rectangle<int>& strip, int width)
{
    item.setBounds (strip.removeFromLeft (width));
    strip.removeFromLeft (6);
}

std::unique_ptr<juce::FileChooser> chooseFilesToAdd (const juce::String& title,
                                                     const juce::String& patterns,
                                                     std::function<void (const juce::Array<juce::File>&)> chosen)
{
    using Flags = juce::FileBrowserComponent::FileChooserFlags;
    static auto folder = juce::File::getSpecialLocation (juce::File::userHomeDirectory);
    static InitialFolder initial;
    initial.folder = folder;
    auto chooser = std::make_unique<juce::FileChooser> (title, folder, patterns);
    chooser->launchAsync (
        Flags::openMode | Flags::canSelectFiles | Flags::canSelectDirectories | Flags::canSelectMultipleItems,
        [chosen = std::move (chosen)] (const juce::FileChooser& closed)
        {
            auto files = closed.getResults();
            files.removeIf ([] (const auto& file) { return isNothingSelected (file, initial.folder); });
            if (! files.isEmpty())
                folder = files[0].getParentDirectory();
            chosen (files);
        });
    if (auto* const browser = setUpFileDialog())
        browser->addListener (&initial);
    return chooser;
}

} // namespace wrenamp
