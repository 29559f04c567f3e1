#pragma once

#include "capture/CapturedBlock.h"
#include "engine/ParameterIds.h"
#include "engine/Workspace.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <array>
#include <functional>

namespace wrenamp
{

/** Returns the index of the device with this name. If several have it, returns the one with this identity, or else the
    first. If none has it, returns the device whose rig id is `name`, or else -1. */
int findDevice (const juce::Array<device::DeviceLibrary::Pack>&,
                const juce::String& name,
                const juce::String& identity);

/** Selects the device that the parameters and the state ask for.

    The parameters hold only numbers: an index into the list of devices, and the positions of the dials. Another library
    gives these numbers another meaning, so the state also stores the names of the device and of the dial positions.
    After a change of a parameter, the names are updated. After a change of the state or of the library, the parameters
    are updated. Message thread only. */
class DeviceSelection
{
public:
    DeviceSelection (juce::AudioProcessorValueTreeState&, core::CapturedBlock&, Workspace&);

    /** Selects a device for the player as one undo step, which includes `setDials`. Returns false when the device
        already plays or does not exist. */
    bool choose (int index, const std::function<void()>& setDials = {});

    /** Hook that applies the parameters to the chain at once. */
    std::function<void()> applyParameters;

    /** Replaces the list of devices. A device whose files have not changed keeps playing. */
    void rescanDevices (juce::Array<device::DeviceLibrary::Pack> devices);

    /** Call after another state has become the live one. Selects the device that the state names, and sets the
        parameters to match the names. If the library lacks the device, the amplifier is silent until another one is
        chosen or the device is installed again. */
    void syncDeviceParameters();

    /** Call at each tick. Selects the device that the parameter asks for, and updates the names in the state. */
    void readDeviceSelection();

private:
    int deviceParameter() const;
    int storedDevice() const;
    void selectMissingDevice();
    void setParameter (const juce::String& id, float value);

    const device::DeviceLibrary::ToneControl* findDial (int dial) const;
    juce::String dialPositionName (int dial) const;
    void updateParameters();

    // These functions write the names of the selected device and of its dial positions into the state.
    void stampDeviceSelection();
    void stampDevice();
    void stampDialPosition (int dial);
    void storeText (const juce::Identifier& property, const juce::String& text);

    juce::AudioProcessorValueTreeState& parameters;
    core::CapturedBlock& captures;
    Workspace& workspace;

    // The positions of the dials to which the names in the state belong. A name that the device lacks stays until its
    // dial is turned.
    std::array<float, dialCount> stampedDials {};
};

} // namespace wrenamp
