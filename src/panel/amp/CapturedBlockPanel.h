#pragma once

#include "kit/BlockFrame.h"
#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"
#include "kit/VoicingSelector.h"
#include "library/DeviceLibrary.h"
#include "panel/amp/AmpControls.h"
#include "panel/amp/LoudnessTag.h"
#include "panel/amp/ScopeViews.h"
#include "panel/scope/EqSection.h"

#include <array>

namespace wrenamp
{

class AmpProcessor;

/** The amplifier's block on the faceplate. Places the device selector, the controls, the equaliser and the scopes, and
    updates them when another device is selected. */
class CapturedBlockPanel final : public BlockFrame, public juce::TooltipClient
{
public:
    explicit CapturedBlockPanel (AmpProcessor&);

    // The device

    /** Shows the current device. Call after the library has changed. */
    void rebuildFace();

    /** Returns the index of the playing device in the library's list, or -1 when there is none. */
    int currentDeviceIndex() const;

    /** Selects a device, restores its last dial settings and shows it. Returns false if it plays already. */
    bool selectDevice (int device);

    // The views

    /** Takes a DeviceScope::View or ScopeViews::equaliser. */
    void setVizMode (int view) { views.setView (view); }

    /** Sets whether the strip with the equaliser's knobs lies above the scope instead of below it. */
    void setEqRowOnTop (bool);
    bool isEqRowOnTop() const noexcept { return eqRowOnTop; }

    /** Closes the full-screen view, or else reduces an enlarged one. Returns false if there is neither. */
    bool closeTheater();

    /** Shows or hides the capture's loudness tag in the title row. */
    void showLoudnessTag (bool);

    VoicingSelector deviceSelector;
    EqSection eq;
    AmpControls controls;
    ScopeViews views;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent& event) override { mousePosition = event.position; }
    juce::String getTooltip() override;

private:
    void linkViews();
    void tick();
    void showDeviceName (const device::DeviceLibrary::Group* channels);
    void showDeviceMenu();
    void resetDeviceDials();

    // Layout and painting
    void layoutBody (juce::Rectangle<int>) override;
    void layoutGainColumn (juce::Rectangle<int>);
    void layoutChannelColumn (juce::Rectangle<int> column, int stripHeight);
    void layoutStrip (juce::Rectangle<int>);
    void layoutViews (juce::Rectangle<int>);
    void paintContent (juce::Graphics&) override;
    void paintEmptyBody (juce::Graphics&) const;

    AmpProcessor& amp;
    int lastSelectionCount = 0;     // CapturedBlock::getSelectionCount() when the device was shown
    juce::String missingFolderText; // message about a missing data folder, or empty
    LoudnessTag loudnessTag;
    bool showsLoudnessTag = true;
    juce::Point<float> mousePosition;
    juce::Rectangle<int> bodyArea;
    std::array<int, 2> dividers { -1, -1 }; // x coordinates, -1: hidden
    bool eqRowOnTop = false;

    ParameterLinks links;
    ShowingTimer timer;
};

} // namespace wrenamp
