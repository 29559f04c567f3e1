#pragma once

#include "kit/LeftClickButton.h"
#include "kit/MiniClose.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

/** A small button with a plus sign. */
class MiniPlus final : public LeftClickButton
{
public:
    MiniPlus();

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;

    juce::Colour colour;
};

/** The row of a file or folder in the library. Clicks outside its buttons go to the list. */
class IrTreeRow final : public juce::Component
{
public:
    static constexpr int indent = 14;

    struct Contents
    {
        juce::File file;
        int depth = 0;
        int numIrs = 0; // in a folder
        bool isFolder = false;
        bool isOpen = false;
        bool isDropTarget = false; // dragged files would be dropped into this folder

        bool operator== (const Contents&) const = default;
    };

    IrTreeRow();

    void show (const Contents&);

    /** Opens a text editor for the name. */
    void rename();

    /** Gives the keyboard focus to the text editor, if it is open. */
    void focusTextEditor();

    /** Returns whether `x` is on the arrow that opens and closes the folder. */
    bool isOnArrow (int x) const;

    void setArrowHighlighted (bool);

    void paint (juce::Graphics&) override;
    void resized() override;
    void parentHierarchyChanged() override;

    std::function<void (const juce::String&)> onRename;
    MiniClose removeButton;
    MiniPlus addButton;

private:
    void paintArrow (juce::Graphics&) const;

    Contents contents;
    bool arrowHighlighted = false;
    juce::Label label;
};

} // namespace wrenamp
