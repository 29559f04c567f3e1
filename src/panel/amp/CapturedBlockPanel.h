#pragma once

#include "kit/BlockFrame.h"
#include "kit/LatchKey.h"
#include "kit/ParameterLinks.h"
#include "kit/ShowingTimer.h"
#include "kit/VoicingSelector.h"
#include "library/DeviceLibrary.h"
#include "panel/amp/GainColumn.h"
#include "panel/amp/LoudnessTag.h"
#include "panel/amp/ScopeViews.h"
#include "panel/scope/EqSection.h"

#include <array>
#include <memory>
#include <vector>

namespace wrenamp
{

class AmpProcessor;
class ChannelLever;
class GuardRail;
class ToggleSwitch;

/** The amplifier's block on the faceplate: the device menu, the device's controls, the equaliser and the scopes. */
class CapturedBlockPanel final : public BlockFrame, public juce::TooltipClient
{
public:
    explicit CapturedBlockPanel (AmpProcessor&);
    ~CapturedBlockPanel() override;

    /** Rebuilds the controls. Call after another device was selected or the library has changed. */
    void rebuildFace();

    // The device

    using Listing = device::DeviceLibrary::Listing;
    using Group = device::DeviceLibrary::Group;

    /** Returns the index of the playing device in the library's list, or -1 when there is none. */
    int currentDeviceIndex() const;

    /** The devices as the menu lists them. */
    const Listing& getListing() const noexcept { return listing; }

    /** Returns the group that has the device as one of its channels, or nullptr. */
    static const Group* findChannelEntry (const Listing&, int device);

    /** Returns the channel to play when the group is chosen in the menu, or -1. */
    int deviceForChannel (const Group&) const;

    /** Selects a device and restores its last dial settings. Returns whether rebuildFace() has to be called. */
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
    std::unique_ptr<ChannelLever> channelLever; // nullptr if the device has nothing to choose with it
    GainColumn gainColumn;
    LatchKey boostKey { "BOOST" };
    std::unique_ptr<GuardRail> blendRail; // bass editions only
    EqSection eq;
    ScopeViews views;

    void mouseDown (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent& event) override { pointer = event.position; }
    juce::String getTooltip() override;

private:
    using Links = std::vector<std::unique_ptr<juce::ParameterAttachment>>;

    static constexpr std::array<int, 5> boostSteps { -3, 0, 3, 6, 9 }; // dB

    void linkDial();
    void linkBoostKey();
    void addBlendRail();
    void linkViews();

    // Layout and painting
    void layoutBody (juce::Rectangle<int>) override;
    void paintContent (juce::Graphics&) override;
    void layoutGainColumn (juce::Rectangle<int>);
    void layoutChannelColumn (juce::Rectangle<int> column, int stripHeight);
    void layoutStrip (juce::Rectangle<int>);
    void layoutViews (juce::Rectangle<int>);
    void setFaceVisible (bool);
    void resetDeviceDials();
    void paintEmptyBody (juce::Graphics&) const;
    void tick();

    // The device's controls. The edition decides where a selector is shown.
    void showCapturedPositions();
    void showDeviceName (const Group* channels);
    void showSelectors (const Group* channels);
    juce::ParameterAttachment& followBoost (const juce::String& id);
    void showBoost (int selector, const juce::String& name, const juce::StringArray& options);
    void showBelowDial (int selector, const juce::String& name, const juce::StringArray& options);
    void showOnStrip (const juce::String& id,
                      const juce::String& name,
                      const juce::StringArray& options,
                      const juce::String& help,
                      float step);
    void showToneSwitches();
    ChannelLever& showLever (const juce::StringArray& names, const juce::String& help);
    void showChannels (const Group&);
    void showOnLever (int selector, const juce::String& name, const juce::StringArray& options);

    /** Calls `show` with the parameter's value now and after every change. */
    juce::ParameterAttachment& follow (Links&, const juce::String& id, std::function<void (float)> show);

    // Menus
    void showDeviceMenu();
    void showBoostMenu();
    void pressBoost();

    AmpProcessor& amp;
    Listing listing;
    int shownSelection = 0;
    juce::String shownMissingName; // the selected device, if the library lacks it
    juce::String missingContent;   // message shown if the data folder is missing
    LoudnessTag loudness;
    bool loudnessShown = true;
    juce::Point<float> pointer;
    juce::Rectangle<int> bodyArea;
    std::array<int, 2> dividers { -1, -1 }; // x coordinates, -1: hidden
    bool eqRowOnTop = false;
    bool showsBoost = false;

    std::vector<std::unique_ptr<ToggleSwitch>> stripSwitches; // bass editions only
    juce::ParameterAttachment* boostLink = nullptr;           // the parameter that the boost key switches
    int boostOptions = 2;
    int boostOption = 0;

    // Declared last, so that they are destroyed before the controls that they update.
    ParameterLinks links;
    Links panelLinks;
    Links faceLinks; // for the current device's controls
    ShowingTimer timer;
};

} // namespace wrenamp
