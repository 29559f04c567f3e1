#pragma once

#include "capture/CapturedBlock.h"
#include "engine/ParameterIds.h"
#include "engine/Workspace.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <array>
#include <vector>

namespace wrenamp
{

/** Returns the index of the device with this name. If several have it, returns the one with this identity, or else the
    first. If none has it, returns the device whose rig id is `name`, or else -1. */
int findDevice (const juce::Array<device::DeviceLibrary::Pack>&,
                const juce::String& name,
                const juce::String& identity);

/** Stores the names of the device and of its dial positions in the state, because the parameters hold only numbers.
    Sets the parameters from these names when the library has changed. Message thread only. */
class DeviceSelection
{
public:
    DeviceSelection (juce::AudioProcessorValueTreeState&, core::CapturedBlock&, Workspace&);

    /** Selects a device for the player as one undo step, which includes `setDials`. Ends the wait for a missing device.
        Returns false when the device already plays or does not exist. */
    bool choose (int index, const std::function<void()>& setDials = {});

    /** Hook that applies the parameters to the chain at once. */
    std::function<void()> applyParameters;

    /** Replaces the list of devices; the present device goes on playing. Returns true when the state names a device
        that was missing before: then apply the state again. */
    [[nodiscard]] bool rescanDevices (juce::Array<device::DeviceLibrary::Pack> devices);

    /** Call after another state has become the live one. Its names are valid, its numbers may be out of date. */
    void followState();

    /** Call at each tick, before the parameters are applied to the chain. Sets them from the names in a new state. */
    void syncDeviceParameters();
    /** Call at each tick, after the parameters were applied. Updates the names in the state when the player or the host
        has changed a parameter. */
    void readDeviceSelection();
    /** True when the current device is the one that the parameter selects. */
    bool matchesParameter() const;
    /** True when the parameters were set from the names in the last new state, as far as the library allows. */
    bool isSettled() const { return settleTicks == 0; }

private:
    /** Writes the names of the selected device and dial positions into the state. Returns false while the device has
        not been selected yet. `moveToEnd` moves the dials' names to the end of the state's properties. */
    bool stampDeviceSelection (bool moveToEnd);
    void stampDialPosition (int dial);
    void stamp (const juce::Identifier& property, const juce::String& text);
    void stampIdentity();
    juce::String dialPositionName (int dial, float value) const;
    void setMissingDevice (const juce::String& missingDevice);
    /** Returns the device that the state names, or -1 when the library lacks it. */
    int storedDevice() const;
    void stampValues();
    bool followChoice();

    /** The value that a parameter needs to match the name in the state. */
    struct Repair
    {
        juce::String parameter;
        float value;
        float& stamped;
    };

    void apply (const std::vector<Repair>&);
    bool resolveDevice (std::vector<Repair>&);
    bool resolveDial (int dial, std::vector<Repair>&);

    int deviceIndex() const;
    float dialValue (int dial) const;

    juce::AudioProcessorValueTreeState& parameters;
    core::CapturedBlock& block;
    Workspace& workspace;

    // The parameter values that match the names in the state. A different value was set by the player or the host.
    float stampedDevice = -1.0f;
    std::array<float, dialCount> stampedDials {};
    int settleTicks = 0; // ticks left for setting the parameters from the names
    bool isNewState = false;
};

} // namespace wrenamp
