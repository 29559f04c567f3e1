#pragma once

#include "kit/ChannelLever.h"
#include "kit/LatchKey.h"
#include "kit/ParameterLinks.h"
#include "kit/ToggleSwitch.h"
#include "library/DeviceLibrary.h"
#include "panel/amp/DeviceChoices.h"
#include "panel/amp/GainColumn.h"
#include "panel/block/GuardRail.h"

#include <functional>
#include <memory>
#include <vector>

namespace wrenamp
{

class AmpProcessor;
class BlockFrame;

/** The amplifier's controls, except for its equaliser. The edition and the current device decide which ones there are.
    They become children of the owning block, which lays them out. */
class AmpControls
{
public:
    using Group = device::DeviceLibrary::Group;

    AmpControls (AmpProcessor&, BlockFrame& owner);

    /** Shows the controls of the current device. `channels` is the device's group in the library, or nullptr. */
    void rebuild (const Group* channels);

    /** Marks the captured positions on the gain dial. Call regularly, because they depend on the device's selectors. */
    void showCapturedPositions();

    /** Shows the controls that the device has, or hides all of them. */
    void setFaceVisible (bool);

    std::function<void (int device)> onChannelChoice; // called when the lever was moved to another channel

    GainColumn gainColumn;
    std::unique_ptr<ChannelLever> channelLever; // nullptr if the device has neither channels nor a selector for it
    LatchKey boostKey { "BOOST" };              // guitar editions only

    // Bass editions only
    std::unique_ptr<GuardRail> blendRail;
    std::vector<std::unique_ptr<ToggleSwitch>> stripSwitches;

private:
    void linkDial();
    void linkBoostOutput();
    void showBoostMenu();
    void addBlendRail();

    void showChannels (const Group&);
    ChannelLever& makeLever (const juce::StringArray& labels, const juce::String& tooltip);

    // The edition decides which control shows a choice.
    void showGuitarChoices();
    void showBassChoices();
    void showOnBoostKey (const DeviceChoice&);
    void showBelowDial (const DeviceChoice&);
    void showOnLever (const DeviceChoice&);
    void showOnStrip (const DeviceChoice&);

    /** Links a choice to its parameter until the next rebuild(). Calls `show` with the chosen option now and after each
        change. Returns a function that chooses an option. */
    std::function<void (int)> link (const DeviceChoice&, std::function<void (int)> show);

    AmpProcessor& amp;
    BlockFrame& block;

    // Declared last, so that they are destroyed before the controls that they update.
    ParameterLinks links;
    std::vector<std::unique_ptr<juce::ParameterAttachment>> choiceLinks; // for the current device
};

} // namespace wrenamp
