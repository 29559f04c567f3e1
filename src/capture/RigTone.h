#pragma once

#include "capture/DialPlan.h"
#include "capture/RigAudio.h"
#include "capture/ToneControls.h"
#include "capture/ToneData.h"

#include <map>
#include <string>

namespace mossgate::rigplayer
{

/** The tone controls, the blend and the cut filters of the playing device: turns what they are set to into filters for
    the audio thread.

    A part of the rig player, whose lock its callers hold.
*/
class RigTone
{
public:
    using Device = wrenamp::device::DeviceLibrary::Device;

    /** The device may change at any time, as long as `start` is called then. */
    RigTone (RigAudio& audioToServe, const Device& playingDevice) : audio (audioToServe), device (playingDevice) {}

    /** Another device is here, or none: its controls start with their defaults. */
    void start();

    /** Sets a tone control or the blend from the text of a value, or from a number in its steps. False when there is no
        such control or nothing fits.
    */
    bool apply (const std::string& name, const std::string& value);
    bool apply (const std::string& name, double step);

    /** Sets every tone control to its default, else to its reference. The blend stays. */
    void applyDefaults();

    /** Call while no audio runs, before the audio half is prepared, which takes the sections over at once. The measured
        curves must be published after it.
    */
    void prepare (double newSampleRate);
    void publish();

    /** What the tone controls do to the sound, for display. */
    const ToneData& getData() const { return data; }

private:
    std::string valueOf (const ToneControl& control) const { return valueFor (values, control.name); }

    // On the way into the captures (0) and out of them (1)
    void publishSections (int side);
    void publishCurves (int side);
    void publishBlend();

    RigAudio& audio;
    const Device& device;
    double sampleRate = 48000.0;

    std::map<std::string, std::string> values; // of the tone controls
    std::string blendValue;
    ToneData data;
};

} // namespace mossgate::rigplayer
