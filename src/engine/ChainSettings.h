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

/** The controls of the stages as they stand at one moment. What the edition lacks keeps its value from here. */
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

    // Each as its effect takes it
    compressor::Settings comp { .mix = 0.0 };
    octave::Settings octave { .amount = 0.0f };
    envfilter::Settings filter { .amount = 0.0f };
    drive::Knobs drive;
    chorus::Settings chorus { .mix = 0.0f };
    phaser::Settings phaser { .mix = 0.0f };
    delay::Settings delay { .mix = 0.0f };
    reverb::Settings reverb { .type = 3, .mix = 30.0f };

    // Where they play; otherwise in front of the cabinet
    bool phaserAfterCab = false;
    bool delayAfterCab = false;
    bool reverbAfterCab = false;

    struct
    {
        bool levelsCaptures = false; // makes up for the levels at which they were made
        bool boosted = false;
        bool selector1On = false; // one of the device's selectors may be its boost switch
        bool selector2On = false;
        float boostDb = 0.0f;

        // From the device that is chosen
        int boostSelector = -1;
        float inputGain = 1.0f;
        float nextInputGain = 1.0f; // how much louder the next sound's captures will hear the guitar
        std::array<float, 2> sideGains { 1.0f, 1.0f };
    } amp;

    eq::Settings equaliser;

    struct
    {
        float mix = 70.0f;      // of a bass
        bool isMissing = false; // the chosen response
    } cab;

    /** The cuts of a bass. */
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

/** Keeps ChainSettings up to date with the live parameters. */
class ChainSettingsReader
{
public:
    ChainSettingsReader (const juce::AudioProcessorValueTreeState&, const Product&);
    ChainSettingsReader (const ChainSettingsReader&) = delete;
    ChainSettingsReader& operator= (const ChainSettingsReader&) = delete;

    /** One thread at a time. What comes from elsewhere is left as it is. */
    ChainSettings& read (double hostBpm) noexcept;

    const StageSwitches switches;

private:
    using Field = std::variant<float*, double*, int*, bool*, compressor::Character*>;

    ChainSettings settings;
    std::vector<std::pair<const std::atomic<float>*, Field>> followed;
};

} // namespace wrenamp
