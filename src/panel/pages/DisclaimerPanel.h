#pragma once

#include "panel/pages/CoverPage.h"
#include "panel/pages/DeviceTable.h"

namespace wrenamp
{

/** Page with the trademark disclaimer and a table of all devices in the installed packs. */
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
    juce::Viewport proseView, tableView; // declared after their contents, so that they are destroyed first
};

} // namespace wrenamp
