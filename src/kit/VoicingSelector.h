#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <optional>
#include <vector>

namespace wrenamp
{

/** A compact choice: the current item's text in a box, in the colour of its level, and a menu of all items behind it.
 */
class VoicingSelector final : public juce::Component, public juce::TooltipClient
{
public:
    struct Item
    {
        juce::String text;
        int level = 0; // a step of the level scale, 0 to 4
        bool separatorBefore = false;
    };

    void setItems (std::vector<Item> newItems);

    /** The names alone, all at the lowest level. */
    void setNames (const juce::StringArray& names);

    /** A pill in one colour, as it stands in the title of a block. */
    void showAsPill (juce::Colour, float height, float letterSpacing);

    /** Shows an item without calling onChange. */
    void setSelected (int item);
    int getSelected() const noexcept { return selected; }
    const std::vector<Item>& getItems() const noexcept { return items; }

    /** The width that shows the current text in full. */
    int preferredWidth() const;

    /** The text, where there is no room for it in full. */
    juce::String getTooltip() override;

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

    std::function<void (int)> onChange;
    std::function<void()> onClick; // in place of the menu
    std::optional<juce::Colour> fixedColour;
    float fontHeight = 8.0f;
    float tracking = 0.04f;
    bool boxed = true; // otherwise a pill without an outline
    bool interactive = true;

private:
    bool hasSelection() const noexcept;
    juce::String currentText() const;
    juce::Colour colourOf (const Item&) const;
    void setHover (bool isOver);
    void showMenu();

    std::vector<Item> items;
    int selected = 0;
    bool hover = false;
};

} // namespace wrenamp
