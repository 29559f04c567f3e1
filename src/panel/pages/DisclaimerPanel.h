#pragma once

#include "panel/pages/CoverPage.h"
#include "panel/pages/DeviceTable.h"

namespace wrenamp
{

/** What the makers say about other makers' names, and every device that the installed packs name. Lies over the whole
    window while it is open. */
class DisclaimerPanel final : public CoverPage
{
public:
    using Table = DeviceTable;

    DisclaimerPanel();

    void paint (juce::Graphics&) override;
    void resized() override;

    Table table;

private:
    struct Prose final : juce::Component
    {
        Prose();
        void paint (juce::Graphics&) override;
        void setTextWidth (int);

        const juce::String text;
    };

    juce::Rectangle<int> rule;
    Prose prose;
    juce::Viewport proseView, tableView; // after what they show
};

} // namespace wrenamp
