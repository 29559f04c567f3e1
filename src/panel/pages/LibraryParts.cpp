#include "panel/pages/LibraryParts.h"

#include "kit/FileDialog.h"
#include "tables/Palette.h"

namespace wrenamp
{
namespace
{

/** Returns whether the file chooser was confirmed without a selection. It then returns the folder that it shows: the
    one in which it was opened, or one that the player passed through. The home folder and its parents are always
    rejected: importing all of their contents is never intended. */
bool isNothingChosen (const juce::File& answer, const juce::File& firstShown)
{
    const auto home = juce::File::getSpecialLocation (juce::File::userHomeDirectory);
    return answer == firstShown || answer == home || home.isAChildOf (answer);
}

/** The folder in which the file chooser was opened. Cleared when the player goes to another folder: from there, the
    first one can be selected on purpose. */
struct FirstShown final : juce::FileBrowserListener
{
    void selectionChanged() override {}
    void fileClicked (const juce::File&, const juce::MouseEvent&) override {}
    void fileDoubleClicked (const juce::File&) override {}
    void browserRootChanged (const juce::File&) override { folder = juce::File(); }

    juce::File folder;
};

} // namespace

void paintListWell (juce::Graphics& g, juce::Rectangle<int> list, bool filesOver)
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
    static FirstShown first;
    first.folder = folder;
    auto chooser = std::make_unique<juce::FileChooser> (title, folder, patterns);
    chooser->launchAsync (Flags::openMode | Flags::canSelectFiles | Flags::canSelectDirectories
                              | Flags::canSelectMultipleItems,
                          [chosen = std::move (chosen)] (const juce::FileChooser& closed)
                          {
                              auto files = closed.getResults();
                              files.removeIf ([] (const auto& file) { return isNothingChosen (file, first.folder); });
                              if (! files.isEmpty())
                                  folder = files[0].getParentDirectory();
                              chosen (files);
                          });
    if (auto* const browser = setUpFileDialog())
        browser->addListener (&first);
    return chooser;
}

} // namespace wrenamp
