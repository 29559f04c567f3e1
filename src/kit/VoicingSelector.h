#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <optional>
#include <vector>

namespace wrenamp
{

/** A compact selector. It shows the current item in the colour of its level, and opens a menu of all items. */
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

    /** Sets items that have only a name, all at the lowest level. */
    void setNames (const juce::StringArray& names);

    /** Selects the style of selectors in the title of a block: a pill in a single colour. */
    void showAsPill (juce::Colour, float height, float letterSpacing);

    /** Shows an item without calling onChange. */
    void setSelected (int item);
    int getSelected() const noexcept { return selected; }
    const std::vector<Item>& getItems() const noexcept { return items; }

    /** Returns the width that is necessary for the current text. */
    int preferredWidth() const;

    /** Returns the current text if there is not enough room for it. */
    juce::String getTooltip() override;

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

    std::function<void (int)> onChange;
    std::function<void()> onClick; // replaces the menu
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
