#pragma once

#include "capture/CapturedBlock.h"
#include "engine/ParameterIds.h"
#include "engine/Workspace.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <array>
#include <vector>

namespace wrenamp
{

/** Of the devices shown by this name the one with this identity, else the first of them. Without any: the one whose rig
    id the name is, else -1. */
int findDevice (const juce::Array<device::DeviceLibrary::Pack>&,
                const juce::String& name,
                const juce::String& identity);

/** Keeps the device and the positions of its dials by name in the state, beside the numbers that the parameters hold,
    and finds them again when the library has changed. Message thread only. */
class DeviceSelection
{
public:
    DeviceSelection (juce::AudioProcessorValueTreeState&, core::CapturedBlock&, Workspace&);

    /** Makes a device the player's choice, as one undo step that ends the wait for a missing one. In between the caller
        sets the new device's dials. False when it plays already or is not there. */
    bool choose (int index, const std::function<void()>& setDials = {});

    /** Has the chain follow the parameters at once. */
    std::function<void()> applyParameters;

    /** Takes over a new list of devices and stays with the one that plays. True: the state names a device that could
        not be had before, so the state has to be applied again. */
    [[nodiscard]] bool rescanDevices (juce::Array<device::DeviceLibrary::Pack> devices);

    /** Another state became the live one: its names are valid and its numbers may be old. */
    void followState();

    /** On each tick, before the chain follows the parameters: turns the names of a new state into numbers. */
    void syncDeviceParameters();
    /** On each tick, after the chain has followed: notes what the user or the host has turned. */
    void readDeviceSelection();
    /** The device is the one that the parameter says. */
    bool isInPlace() const;
    /** The names of the last new state have become numbers, as far as the library allows. */
    bool isSettled() const { return settleTicks == 0; }

private:
    /** Writes the names of what the parameters select. False while the device is still on its way. Moving to the end
        gives the dials' names a new place in the state's list. */
    bool stampDeviceSelection (bool moveToEnd);
    void stampDialPosition (int dial);
    void stamp (const juce::Identifier& property, const juce::String& text);
    void stampIdentity();
    juce::String dialPositionName (int dial, float value) const;
    void await (const juce::String& missingDevice);
    /** The device that the state names; -1 when the library lacks it. */
    int storedDevice() const;
    void takeNumbers();
    bool followChoice();

    /** What a parameter has to become so that it means what the state says by name. */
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

    // The numbers that go with the names in the state. Others are the user's or the host's doing.
    float stampedDevice = -1.0f;
    std::array<float, dialCount> stampedDials {};
    int settleTicks = 0; // how much longer names may still be turned into numbers
    bool isNewState = false;
};

} // namespace wrenamp
