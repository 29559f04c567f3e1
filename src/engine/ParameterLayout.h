#pragma once

#include "library/DeviceLibrary.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <array>
#include <vector>

namespace wrenamp
{

/** The device that a new session plays when the library holds it and no installed content names another. */
inline const juce::String defaultDeviceName { "Soldano X88-IR Crunch" };

/** The factory response that a new session starts with. */
inline constexpr int openingCabIr = 29;

/** What a new session starts with where that is not the same for every edition and host. */
struct LayoutOptions
{
    juce::String defaultDeviceKey; // identifier of a pack that takes the place of the default device
    juce::String reverbType { "Plate" };
    float reverbMix = 30.0f;
    float delayMix = 0.0f;
    int stereoModeIndex = 0;
    bool delayOn = true;
    bool reverbOn = true;
    float band1Hz = 400.0f;
    float boostDb = 3.0f;
    bool useKeyDevicePositions = false; // dials from the key's device, not from the default one
};

/** Where a device's dials and selectors stand before anybody touched them. */
struct DeviceDefaults
{
    int deviceIndex = 0;
    std::array<float, 6> positions { 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f };
    std::array<int, 2> selections {};
};

/** The parameters that all editions share, in the order that hosts number them by. */
juce::AudioProcessorValueTreeState::ParameterLayout
buildParameterLayout (const juce::Array<device::DeviceLibrary::Pack>& devices, const LayoutOptions&);

/** The compressor and the drive of the guitar edition, numbered after the shared parameters. */
void addEditionParameters (juce::AudioProcessorValueTreeState::ParameterLayout&);

/** Where a parameter stands; 0 for one that the edition lacks. */
float liveValue (const juce::AudioProcessorValueTreeState&, juce::StringRef id);

/** Reads the first captured device of a pack's chain; the device index stays 0. */
DeviceDefaults deviceDefaultPositions (const std::vector<device::DeviceLibrary::Device>& chain);

/** The normalised value that a reset gives the parameter: its default, except where that depends on edition, host or
    library. */
float parameterResetValue (const juce::RangedAudioParameter&, int defaultDeviceIndex);

} // namespace wrenamp
