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

/** The amplifier: its device, the device's controls, and what it does to the sound. */
class CapturedBlockPanel final : public BlockFrame, public juce::TooltipClient
{
public:
    explicit CapturedBlockPanel (AmpProcessor&);
    ~CapturedBlockPanel() override;

    /** Builds the controls anew, after another device was chosen or the library has changed. */
    void rebuildFace();

    // The device

    using Listing = device::DeviceLibrary::Listing;
    using Group = device::DeviceLibrary::Group;

    /** The playing device's place in the library's list; -1 when there is none. */
    int currentDeviceIndex() const;

    /** The devices as the menu lists them. */
    const Listing& getListing() const noexcept { return listing; }

    /** The group that a device is a channel of, or null. */
    static const Group* findChannelEntry (const Listing&, int device);

    /** The channel that plays when the group is chosen in the menu; -1 for none. */
    int deviceForChannel (const Group&) const;

    /** Makes a device the player's choice, with its dials as they were left. True when the face has to be built anew.
     */
    bool selectDevice (int device);

    // The picture

    /** One of the scopes' views, or ScopeViews::equaliser. */
    void setVizMode (int view) { views.setView (view); }

    /** The equaliser strip stands above the scope, not below it. */
    void setEqRowOnTop (bool);
    bool isEqRowOnTop() const noexcept { return eqRowOnTop; }

    /** Closes the view over the whole screen, or else the one over the whole block. False when there was neither. */
    bool closeTheater();

    /** Whether the title row tells how loud the capture is tagged. */
    void showLoudnessTag (bool);

    VoicingSelector deviceSelector;
    std::unique_ptr<ChannelLever> channelLever; // null without channels
    GainColumn gainColumn;
    LatchKey boostKey { "BOOST" };
    std::unique_ptr<GuardRail> blendRail; // of editions for the bass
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
    int leverWidth() const;
    void paintEmptyBody (juce::Graphics&) const;
    void tick();

    // The device's face. A selector is shown where its edition has room for it.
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

    /** Shows the parameter's value now and whenever it changes. */
    juce::ParameterAttachment& follow (Links&, const juce::String& id, std::function<void (float)> show);

    // Menus
    void showDeviceMenu();
    void showBoostMenu();
    void pressBoost();

    AmpProcessor& amp;
    Listing listing;
    int shownSelection = 0;
    juce::String shownMissingName; // of the device that the library lacks
    juce::String missingContent;   // what to tell while nothing is installed
    LoudnessTag loudness;
    bool loudnessShown = true;
    juce::Point<float> pointer;
    juce::Rectangle<int> bodyArea;
    std::array<int, 2> dividers { -1, -1 };
    bool eqRowOnTop = false;
    bool showsBoost = false;

    std::vector<std::unique_ptr<ToggleSwitch>> stripSwitches; // only of editions for the bass
    juce::ParameterAttachment* boostLink = nullptr;           // what the key switches
    int boostOptions = 2;
    int boostOption = 0;

    // They go before the controls that they serve.
    ParameterLinks links;
    Links panelLinks;
    Links faceLinks; // of the present device's controls
    ShowingTimer timer;
};

} // namespace wrenamp
