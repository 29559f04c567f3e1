#pragma once

#include "kit/FlatItem.h"

#include <functional>

/** Shared parts of the device list and the impulse response tree. */
namespace wrenamp
{

/** Paints the background of a list. The frame is highlighted while files are dragged over it. */
void paintListBackground (juce::Graphics&, juce::Rectangle<int> list, bool filesOver);

/** Font height of hints, tags and names. */
inline constexpr float listFontHeight = 13.0f;

/** A text button under a list. */
class ListButton final
{
public:
    ListButton (juce::Component& parent, const juce::String& label, std::function<void()> onClick);

    /** Takes the button's area and a gap from the left of the strip. */
    void place (juce::Rectangle<int>& strip, int width);

private:
    mossgate::appkit::chrome::FlatItem item;
};

/** Opens a file chooser for files and folders to add. It starts in the folder of the previous choice, or in the home
    folder at first. `chosen` is not called if the returned chooser is deleted before it closes. */
std::unique_ptr<juce::FileChooser> chooseFilesToAdd (const juce::String& title,
                                                     const juce::String& patterns,
                                                     std::function<void (const juce::Array<juce::File>&)> chosen);

} // namespace wrenamp
