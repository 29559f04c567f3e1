#pragma once

#include "kit/LeftClickButton.h"
#include "kit/MiniClose.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>

namespace wrenamp
{

/** The small plus that adds to a row. */
class MiniPlus final : public LeftClickButton
{
public:
    MiniPlus();

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;

    juce::Colour colour;
};

/** One file or folder of the library. Clicks beside its buttons belong to the list. */
class IrTreeRow final : public juce::Component
{
public:
    static constexpr int indent = 14;

    struct Look
    {
        juce::File file;
        int depth = 0;
        int numIrs = 0; // in a folder
        bool isFolder = false;
        bool isOpen = false;
        bool isAim = false; // a drop would go here

        bool operator== (const Look&) const = default;
    };

    IrTreeRow();

    void show (const Look&);

    /** Lets the player type another name. */
    void rename();

    /** Gives the keyboard to a name that is being typed. */
    void keepTyping();

    /** Whether a place belongs to the mark that opens and closes a folder. */
    bool isOpener (int x) const;

    void setOpenerHot (bool);

    void paint (juce::Graphics&) override;
    void resized() override;
    void parentHierarchyChanged() override;

    std::function<void (const juce::String&)> onRename;
    MiniClose removeButton;
    MiniPlus addButton;

private:
    void paintOpener (juce::Graphics&) const;

    Look look;
    bool openerHot = false;
    juce::Label label;
};

} // namespace wrenamp
