#pragma once

#include "kit/ShowingTimer.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <functional>
#include <vector>

namespace wrenamp
{

/** A list of switches and choices. It stores no values: each row reads and writes its setting with functions. */
class SettingsList final : public juce::Component
{
public:
    static constexpr int rowHeight = 40;

    /** Shows a switch if `choices` is empty. Any function may be missing. */
    struct Row
    {
        juce::String label {};
        juce::String note {}; // a second line
        std::function<bool()> isOn {};
        std::function<void (bool)> setOn {};
        juce::Colour dotColour {};
        bool hasDot = false;
        juce::StringArray choices {};
        std::function<int()> getChoice {}; // -1 for none
        std::function<void (int)> setChoice {};
    };

    SettingsList();

    /** Sets the list's height to that of all rows. The owner sets the width. */
    void setRows (std::vector<Row>);

    /** Repaints the rows whose setting was changed elsewhere. Called by a timer while the list is on screen. */
    void redrawChangedRows();

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    void setHoverRow (int);

    std::vector<Row> rows;
    std::vector<int> drawnValues; // the value that each row was last drawn with
    int hoverRow = -1;
    ShowingTimer timer;
};

} // namespace wrenamp
