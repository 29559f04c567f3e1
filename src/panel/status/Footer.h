#pragma once

#include "kit/FlatItem.h"
#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"

#include <functional>
#include <memory>
#include <vector>

namespace wrenamp
{

class AmpProcessor;
class LoadBreakdown;

/** The status line: the stereo mode, the sample rate, the DSP load and a link to the list of devices. Bass editions
    have switches for the optional effects in place of the stereo mode. */
class Footer final : public juce::Component
{
public:
    explicit Footer (AmpProcessor&);
    ~Footer() override;

    void paint (juce::Graphics&) override;
    void resized() override;

    std::function<void()> onDevices;

private:
    /** A clickable word of the status line. Footer::paint() draws its text. */
    struct ClickTarget final : juce::Component, juce::SettableTooltipClient
    {
        ClickTarget();
        void mouseEnter (const juce::MouseEvent&) override { getParentComponent()->repaint (getBounds()); }
        void mouseExit (const juce::MouseEvent&) override { getParentComponent()->repaint (getBounds()); }
        void mouseDown (const juce::MouseEvent&) override;

        std::function<void()> onClick;
    };

    class PresenceBox;

    struct Layout
    {
        juce::Rectangle<int> mode, rate, load, devices;
    };

    Layout computeLayout() const;
    void refresh();
    void openLoadBreakdown();

    AmpProcessor& processor;
    mossgate::appkit::chrome::FlatItem modeItem;
    std::vector<std::unique_ptr<PresenceBox>> presenceBoxes; // only in bass editions
    int modeWidth = 0;

    ClickTarget loadTarget, devicesTarget;
    double shownRate = -1.0;
    int shownLoad = -1; // in percent
    juce::Colour loadColour;
    juce::Component::SafePointer<LoadBreakdown> breakdown;

    ParameterLinks links;
    ShowingTimer timer { *this, 4, [this] { refresh(); } };
};

} // namespace wrenamp
