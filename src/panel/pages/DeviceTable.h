#pragma once

#include "panel/pages/TableRow.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Table of all devices in the installed packs. A click on a row opens a card with details and a photograph. */
class DeviceTable final : public juce::Component, public juce::TooltipClient
{
public:
    void setRows (std::vector<TableRow> shippedRows, std::vector<TableRow> userRows);
    void setTableWidth (int);

    /** Returns the texts of the hovered row that do not fit into their columns. */
    juce::String getTooltip() override;

    void paint (juce::Graphics&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    struct Line
    {
        TableRow* row;
        juce::Rectangle<int> area;
    };

    struct Heading
    {
        juce::String text;
        juce::Rectangle<int> area;
    };

    void layOut();
    int lineAt (juce::Point<int>) const;
    void setHovered (int line);
    void loadPicture (TableRow&) const;
    void scrollToExpanded();
    void paintLine (juce::Graphics&, int line) const;
    void paintCard (juce::Graphics&, const TableRow&) const;

    std::vector<TableRow> shipped, added;
    std::vector<Line> lines;
    std::vector<Heading> headings;
    juce::Rectangle<int> card; // below the expanded line
    int expanded = -1;
    int hovered = -1;
    int width = 640;
};

} // namespace wrenamp
