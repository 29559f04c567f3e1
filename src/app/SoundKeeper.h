#pragma once

#include "engine/AmpProcessor.h"
#include "platform/OwnFiles.h"
#include "standalone/StandaloneHolder.h"

namespace wrenamp
{

/** Stores what the player does while they play, so that neither a crash nor a power cut costs more than a moment. */
class SoundKeeper final : private juce::AudioProcessorListener, private juce::Timer, private juce::Value::Listener
{
public:
    explicit SoundKeeper (platform::SafePropertiesFile& settingsFile) : settings (settingsFile) {}

    /** Outlives the holder, and is called again when that has made a new processor. */
    void watch (juce::StandalonePluginHolder&);

    /** To be called again and again. Until the player does something in this window, all that it stores is what the
        program makes by itself of a new account or an older file, and gives way to what another window has stored. */
    void disownDefaults (const AmpProcessor&);

private:
    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override {}
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override;
    void timerCallback() override;
    void valueChanged (juce::Value&) override;

    platform::SafePropertiesFile& settings;
    juce::Value isMuted;
    bool isSoundReady = false;
    bool wasTouched = false;
};

} // namespace wrenamp
