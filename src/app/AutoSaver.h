#pragma once

#include "engine/AmpProcessor.h"
#include "platform/SafePropertiesFile.h"
#include "standalone/StandaloneHolder.h"

namespace wrenamp
{

/** Saves changes of the sound and of the input's mute switch soon after they are made, so that little is lost in a
    crash or a power cut. */
class AutoSaver final : private juce::AudioProcessorListener, private juce::Timer, private juce::Value::Listener
{
public:
    explicit AutoSaver (platform::SafePropertiesFile& settingsFile) : settings (settingsFile) {}

    /** Starts to save the changes of the holder's processor. Call again when the holder has created a new processor.
        This object must outlive the holder. */
    void watch (juce::StandalonePluginHolder&);

    /** Call regularly. Until the player changes anything in this window, all stored values are defaults that the
        program has set for a new account or an older file. This function marks them with
        SafePropertiesFile::treatChangesAsDefaults(), so that values from another instance take precedence over them. */
    void markDefaults (const AmpProcessor&);

private:
    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override {}
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override;
    void timerCallback() override;
    void valueChanged (juce::Value&) override;

    platform::SafePropertiesFile& settings;
    juce::Value isMuted;
    bool isStateLoaded = false;
    bool hasPlayerChanges = false;
};

} // namespace wrenamp
