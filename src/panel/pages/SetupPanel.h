#pragma once

#include "kit/ParameterLinks.h"
#include "kit/SettingsList.h"
#include "panel/pages/CoverPage.h"
#include "panel/pages/DeviceListView.h"
#include "panel/pages/IrTreeView.h"

#include <functional>
#include <vector>

namespace wrenamp
{

class AmpProcessor;

/** Page with all settings, and the libraries of devices and impulse responses. */
class SetupPanel final : public CoverPage
{
public:
    explicit SetupPanel (AmpProcessor&);

    /** Opens the panel on the page that was shown last, and updates that page from disk. */
    void open();

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;

    std::function<void()> onLibraryChanged;
    std::function<void()> onViewChanged;

private:
    struct Tab
    {
        juce::String name;
        juce::Component* component;
        std::function<void()> onShow;
        juce::Rectangle<int> bounds {};
    };

    struct TabRow
    {
        std::vector<Tab> tabs;
        int current = 0;
    };

    void select (TabRow&, int tab);
    bool selectAt (TabRow&, juce::Point<int>);
    static void layOut (TabRow&, juce::Rectangle<int>);
    static void paint (juce::Graphics&, const TabRow&);

    void paintNote (juce::Graphics&) const;

    void buildViewPage();
    void buildTunerPage();
    SettingsList::Row placementRow (const juce::String& label, const char* parameter);
    SettingsList::Row
    storedSwitchRow (const juce::String& label, const juce::String& note, const juce::Identifier& key);

    AmpProcessor& processor;
    ParameterLinks links;

    TabRow pages, libraries;
    juce::Rectangle<int> titleRow;

    juce::Component libraryBox;
    DeviceListView ampList;
    IrTreeView irTree;
    SettingsList packRows, viewRows, tunerRows, pedalRows, effectRows;
    juce::Viewport viewScroller; // declared after viewRows, so that it is destroyed first
};

} // namespace wrenamp
