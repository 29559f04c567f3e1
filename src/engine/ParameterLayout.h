#pragma once

#include "library/DeviceLibrary.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <array>
#include <vector>

namespace wrenamp
{

/** Default device of a new session, if the library has it and the installed factory content names no other. */
inline const juce::String defaultDeviceName { "Soldano X88-IR Crunch" };

/** Row in factoryIrTable of the impulse response that a new session starts with. */
inline constexpr int openingCabIr = 29;

/** Defaults of a new session that depend on the edition or the host. */
struct LayoutOptions
{
    juce::String defaultDeviceKey; // rig id of the pack to use instead of the default device
    juce::String reverbType { "Plate" };
    float reverbMix = 30.0f;
    float delayMix = 0.0f;
    int stereoModeIndex = 0;
    bool delayOn = true;
    bool reverbOn = true;
    float band1Hz = 400.0f;
    float boostDb = 3.0f;
    bool useKeyDevicePositions = false; // take the dial positions from the device of that key, too
};

/** Default positions of a device's dials and selectors. */
struct DeviceDefaults
{
    int deviceIndex = 0;
    std::array<float, 6> positions { 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f };
    std::array<int, 2> selections {};
};

/** Creates the parameters that all editions share. Hosts number parameters by their order, so it must not change. */
juce::AudioProcessorValueTreeState::ParameterLayout
buildParameterLayout (const juce::Array<device::DeviceLibrary::Pack>& devices, const LayoutOptions&);

/** Adds the compressor and drive parameters of the guitar edition. Call after the shared parameters were added. */
void addEditionParameters (juce::AudioProcessorValueTreeState::ParameterLayout&);

/** Returns the current value of a parameter, or 0 when the edition lacks it. */
float liveValue (const juce::AudioProcessorValueTreeState&, juce::StringRef id);

/** Returns the defaults of the first captured device in a pack's chain. `deviceIndex` stays 0. */
DeviceDefaults deviceDefaultPositions (const std::vector<device::DeviceLibrary::Device>& chain);

/** Returns the normalised value that a reset gives the parameter: its default, unless that depends on the edition, the
    host or the library. */
float parameterResetValue (const juce::RangedAudioParameter&, int defaultDeviceIndex);

} // namespace wrenamp
