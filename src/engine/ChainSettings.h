#pragma once

#include "dsp/Chorus.h"
#include "dsp/Compressor.h"
#include "dsp/Delay.h"
#include "dsp/Drive.h"
#include "dsp/EnvelopeFilter.h"
#include "dsp/Equaliser.h"
#include "dsp/Octave.h"
#include "dsp/Phaser.h"
#include "dsp/Reverb.h"
#include "engine/ChainStages.h"

#include <variant>
#include <vector>

namespace wrenamp
{

/** Snapshot of the controls of all stages. A control that the edition lacks keeps the default given here. */
struct ChainSettings
{
    StageStates stages;

    struct
    {
        int stereoMode = 0;
        float trimDb = 0.0f;
        bool tunerMutes = false;
    } in;

    struct
    {
        float thresholdDb = -50.0f;
        bool atEnd = true; // after the amplifier, not before it
        bool decaysFast = false;
    } gate;

    // The effects' own settings
    compressor::Settings comp { .mix = 0.0 };
    octave::Settings octave { .amount = 0.0f };
    envfilter::Settings filter { .amount = 0.0f };
    drive::Knobs drive;
    chorus::Settings chorus { .mix = 0.0f };
    phaser::Settings phaser { .mix = 0.0f };
    delay::Settings delay { .mix = 0.0f };
    reverb::Settings reverb { .type = 3, .mix = 30.0f };

    // Whether the effect comes after the cabinet instead of before it
    bool phaserAfterCab = false;
    bool delayAfterCab = false;
    bool reverbAfterCab = false;

    struct
    {
        bool levelsCaptures = false; // compensate for the input levels of the captures
        bool boosted = false;
        bool selector1On = false; // one of the device's selectors may be its boost switch
        bool selector2On = false;
        float boostDb = 0.0f;

        // Set by the chosen device
        int boostSelector = -1;
        float inputGain = 1.0f;
        float nextInputGain = 1.0f; // input gain of the next sound, divided by that of the present one
        std::array<float, 2> sideOutputGains { 1.0f, 1.0f };
    } amp;

    eq::Settings equaliser;

    struct
    {
        float mix = 70.0f;      // weight of the cabinet's output in percent; only in bass editions
        bool isMissing = false; // the chosen impulse response was not found
    } cab;

    /** The output cuts of a bass edition. */
    struct
    {
        bool highPassOn = false;
        int strings = 0; // 0: five, above: four
        float fourStringsHz = 32.0f;
        float fiveStringsHz = 22.0f;
        bool lowPassOn = false;
        int style = 0; // 0: fingers, above: slap
        float fingersHz = 4500.0f;
        float slapHz = 9500.0f;
    } bass;

    struct
    {
        float ceilingDb = -0.3f;
    } limiter;

    struct
    {
        float trimDb = 0.0f;
    } out;
};

/** Reads the live parameters into a ChainSettings. */
class ChainSettingsReader
{
public:
    ChainSettingsReader (const juce::AudioProcessorValueTreeState&, const Product&);
    ChainSettingsReader (const ChainSettingsReader&) = delete;
    ChainSettingsReader& operator= (const ChainSettingsReader&) = delete;

    /** Updates and returns the settings. Not thread-safe. Leaves fields alone that no parameter controls. */
    ChainSettings& read (double hostBpm) noexcept;

    const StageSwitches switches;

private:
    using Field = std::variant<float*, double*, int*, bool*, compressor::Character*>;

    ChainSettings settings;
    std::vector<std::pair<const std::atomic<float>*, Field>> bindings;
};

} // namespace wrenamp
