#pragma once

#include "kit/FlatItem.h"

#include <functional>

/** What the browsers of devices and impulse responses have in common. */
namespace wrenamp
{

/** The well behind a list. Files that are held over it light its frame. */
void paintListWell (juce::Graphics&, juce::Rectangle<int> list, bool filesOver);

/** Hints, tags and names are written in this size. */
inline constexpr float listFontHeight = 13.0f;

/** A text button under a list. */
class ListButton final
{
public:
    ListButton (juce::Component& parent, const juce::String& label, std::function<void()> onClick);

    /** Takes its room from the left of the strip, and some to the next one. */
    void place (juce::Rectangle<int>& strip, int width);

private:
    mossgate::appkit::chrome::FlatItem item;
};

/** Lets the player choose files and folders to add, first in the home folder and then where the last ones were; nothing
 * happens when the owner of the chooser is gone. */
std::unique_ptr<juce::FileChooser> chooseFilesToAdd (const juce::String& title,
                                                     const juce::String& patterns,
                                                     std::function<void (const juce::Array<juce::File>&)> chosen);

} // namespace wrenamp
