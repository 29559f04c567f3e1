#pragma once

#include "engine/ChainStages.h"

#include <array>

namespace wrenamp
{

/** The controls of the stages as they stand at one moment. What the edition lacks keeps its value from here. */
struct ChainSettings
{
    int stereoMode = 0;
    float inTrimDb = 0.0f;
    float outTrimDb = 0.0f;
    bool tunerMutes = false;
    float limiterCeilingDb = -0.3f;

    bool levelsCaptures = false; // makes up for the levels at which they were made
    bool boosted = false;
    bool selector1On = false; // one of the device's selectors may be its boost switch
    bool selector2On = false;
    float boostDb = 0.0f;

    bool gateEnabled = false;
    float gateThresholdDb = -50.0f;
    bool gateAtEnd = true; // after the amplifier, not before it
    bool gateDecayFast = false;

    bool compEnabled = true;
    float comp = 0.5f;
    float compThresholdDb = -24.0f;
    float compRatio = 4.0f;
    int compAttack = 1;
    int compRelease = 0;
    int compCharacter = 2;

    bool octaveEnabled = true;
    float octave = 0.0f;
    float octaveToneHz = 120.0f;

    bool filterEnabled = true;
    float filter = 0.0f;
    int filterMode = 0;
    int filterDirection = 0;
    float filterResonance = 4.0f;
    int filterRange = 1;
    bool filterKeepLows = true;
    float filterKeepHz = 150.0f;
    float filterReleaseMs = 120.0f;

    float driveGain = 5.0f;
    float driveTone = 5.0f;
    float driveVolumeDb = 0.0f;

    bool chorusEnabled = true;
    float chorus = 0.0f;
    float chorusRateHz = 0.7f;
    float chorusCrossoverHz = 200.0f;

    bool phaserEnabled = false;
    bool phaserAfterCab = false;
    float phaserMix = 0.0f;
    float phaserRateHz = 0.5f;
    float phaserDepth = 0.7f;
    float phaserFeedback = 0.3f;
    bool phaserSixStages = false;

    bool delayPresent = false;
    bool delayEnabled = false;
    bool delayAfterCab = false;
    bool delaySync = true;
    bool delayHostTempo = true;
    int delayDivision = 5;
    float delayBpm = 120.0f;
    double hostBpm = 0.0; // 0: unknown
    float delayTimeMs = 350.0f;
    float delayRepeats = 35.0f;
    float delayDark = 45.0f;
    float delayOffsetMs = 0.0f;
    float delayMix = 0.0f;

    bool reverbPresent = false;
    bool reverbEnabled = false;
    bool reverbAfterCab = false;
    int reverbType = 3;
    float reverbMix = 30.0f;
    float reverbDecay = 1.0f;
    float reverbPredelayMs = 0.0f;
    float reverbLowCutHz = 120.0f;

    bool cabEnabled = true;
    float cabMix = 70.0f;

    bool bassHpfOn = true;
    int bassHpf = 0; // 0: five strings, above: four
    float bassHpfHz4 = 32.0f;
    float bassHpfHz5 = 22.0f;
    bool bassLpfOn = false;
    int bassLpf = 0; // 0: fingers, above: slap
    float bassLpfHzFingers = 4500.0f;
    float bassLpfHzSlap = 9500.0f;
};

/** Reads ChainSettings from the live parameters, on any thread. */
class ChainSettingsReader
{
public:
    ChainSettingsReader (const juce::AudioProcessorValueTreeState&, const Product&);

    ChainSettings read (double hostBpm) const noexcept;

private:
    static constexpr std::size_t sourceCount = 66;

    StageSwitches switches;
    bool hasCompressor;
    bool hasOctave;
    bool hasPhaser;
    std::array<const std::atomic<float>*, sourceCount> values;
};

} // namespace wrenamp
