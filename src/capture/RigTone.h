#pragma once

#include "capture/DialPlan.h"
#include "capture/RigAudio.h"
#include "capture/ToneControls.h"
#include "capture/ToneData.h"

#include <map>
#include <string>

namespace mossgate::rigplayer
{

/** Turns the settings of the playing device's tone controls, blend and cut filters into filters for the audio thread.

    A part of the rig player: call only while holding its lock. */
class RigTone
{
public:
    using Device = wrenamp::device::DeviceLibrary::Device;

    /** Keeps a reference to the device. Call `start` whenever the device has changed. */
    RigTone (RigAudio& audioToServe, const Device& playingDevice) : audio (audioToServe), device (playingDevice) {}

    /** Sets the controls of the new device to their defaults and publishes its filters. */
    void start();

    /** Sets a tone control or the blend to a value, given as its text or as a step number. Returns false when there is
        no such control or value. */
    bool apply (const std::string& name, const std::string& value);
    bool apply (const std::string& name, double step);

    /** Sets every tone control to its default, or to its reference if it has no default. The blend does not change. */
    void applyDefaults();

    /** Call only while audio is stopped. Call it before RigAudio::prepare(), which applies the filter sections at once
        but discards the measured curves, and call `publish` afterwards to set the curves again. */
    void prepare (double newSampleRate);
    void publish();

    const ToneData& getData() const { return data; }

private:
    std::string valueOf (const ToneControl& control) const { return valueFor (values, control.name); }

    // `placement` is 0 before the captures and 1 after them
    void publishSections (int placement);
    void publishCurves (int placement);
    void publishBlend();

    RigAudio& audio;
    const Device& device;
    double sampleRate = 48000.0;

    std::map<std::string, std::string> values; // of the tone controls
    std::string blendValue;
    ToneData data;
};

} // namespace mossgate::rigplayer
