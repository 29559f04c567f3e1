#pragma once

#include "library/DeviceLibrary.h"
#include "webexport/Sprites.h"
#include "webexport/Staging.h"

#include <functional>
#include <optional>
#include <vector>

namespace wrenamp
{

class AmpEditor;
class AmpProcessor;
class CapturedBlockPanel;

/** Takes the faceplate apart for a web page that builds it up again: pictures of every control in its states, and one
    file that says where everything stands. */
class WebFaceplate
{
public:
    WebFaceplate (AmpEditor&, const juce::File& folder);

    /** Does what the environment asks for, once the window has had time to appear. */
    static void startIfAsked (AmpEditor&);

    static void exportAfterOpening (AmpEditor&, const juce::File& folder);
    static void liveShotAfterOpening (AmpEditor&, const juce::File& folder, const juce::File& riff);

    /** Writes everything, and leaves the player's session as it was. False when something could not be written. */
    bool writeBundle();

    /** Brings the faceplate into the state that all pictures share. */
    void freeze();

    // For the pictures

    using Group = device::DeviceLibrary::Group;

    CapturedBlockPanel& ampPanel() const;
    juce::RangedAudioParameter* parameter (const juce::String& id) const;

    /** The channels of the device that plays; none while that is missing. */
    std::optional<Group> currentChannels() const;

    /** Shows at once what timers would show in a moment. */
    void catchUp() const;

    /** The whole window at its design size. */
    juce::Image editorShot (float scale) const;

    /** The component as it is now, into the folder of sprites. */
    juce::String shoot (const juce::String& name, juce::Component&);

    AmpEditor& editor;
    AmpProcessor& processor;
    Bundle bundle;
    Staging staging;

    std::vector<juce::Component::SafePointer<juce::Component>> liveControls; // what the page draws by itself
    juce::Array<juce::var> posterPatches;                                    // what it paints over the posters

private:
    void playRiff (const juce::File&);
    void playAndShoot();

    void freezeCabinet();
    void freezeView();
    void unfreeze();

    std::vector<std::function<void()>> restoreActions; // the last one goes first
    juce::ValueTree savedChannels;
    int savedChannelsIndex = -1;
    juce::Rectangle<int> savedSize;
};

} // namespace wrenamp
