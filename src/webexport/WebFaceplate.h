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

/** Exports the faceplate for a web page that rebuilds it: pictures of all controls in all their states, and a layout
    file with their positions. */
class WebFaceplate
{
public:
    WebFaceplate (AmpEditor&, const juce::File& folder);

    /** Runs the exports that are requested by environment variables, once the window has had time to appear. */
    static void startIfAsked (AmpEditor&);

    static void exportAfterOpening (AmpEditor&, const juce::File& folder);
    static void liveShotAfterOpening (AmpEditor&, const juce::File& folder, const juce::File& riff);

    /** Writes all files, and restores the player's session. Returns false if a file could not be written. */
    bool writeBundle();

    /** Sets the parameters and the view that all pictures are based on. */
    void freeze();

    // Used by the functions that build the sections of the layout file

    using Group = device::DeviceLibrary::Group;

    CapturedBlockPanel& ampPanel() const;
    juce::RangedAudioParameter* parameter (const juce::String& id) const;

    /** Returns the channels of the current device, or nothing if the device is missing. */
    std::optional<Group> currentChannels() const;

    /** Runs pending updates of the display at once, without waiting for timers and animations. */
    void catchUp() const;

    /** Returns a picture of the whole window. `scale` refers to its design size. */
    juce::Image editorShot (float scale) const;

    /** Saves a picture of the component as a sprite. Returns its path. */
    juce::String shoot (const juce::String& name, juce::Component&);

    AmpEditor& editor;
    AmpProcessor& processor;
    Bundle bundle;
    Staging staging;

    std::vector<juce::Component::SafePointer<juce::Component>> liveControls; // controls that the page animates itself
    juce::Array<juce::var> posterPatches; // areas that the page paints over the posters

private:
    void playRiff (const juce::File&);
    void playAndShoot();

    void freezeCabinet();
    void freezeView();
    void unfreeze();

    std::vector<std::function<void()>> restoreActions; // run in reverse order
    juce::ValueTree savedChannels;
    int savedChannelsIndex = -1;
    juce::Rectangle<int> savedSize;
};

} // namespace wrenamp
