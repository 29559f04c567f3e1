#pragma once

#include "dsp/EffectSlot.h"
#include "engine/AudioBlock.h"
#include "engine/BlockContext.h"

namespace wrenamp
{

/** Chorus, phaser, delay and reverb. The player can place all but the chorus before or after the cabinet. */
class TimeEffects
{
public:
    enum class Place
    {
        beforeCab,
        afterCab
    };

    explicit TimeEffects (const Product& productToPlay) : product (productToPlay) {}

    void prepare (double sampleRate, int maximumSamples, int numChannels, const ChainSettings& settings);

    /** Call before the first block of another preset. Keeps the level of the old tails when a later gain jumps. `gain`
        is the old gain divided by the new one. */
    void jumpTo (const ChainSettings& settings, float gain) noexcept
    {
        delay.jumpTo (settings.delay, gain);
        reverb.jumpTo (settings.reverb, gain);
    }

    /** Call for each block at both places. */
    void process (const AudioBlock& block, Place here, const BlockContext& context) noexcept;

    /** Returns the length of the tails of delay and reverb. Thread-safe. */
    double getTailSeconds() const noexcept { return delay.getTailSeconds() + reverb.getTailSeconds(); }

    dsp::SweepTrail& getChorusTrail() noexcept { return chorus.trail; }

private:
    /** Moves an effect between the places before and after the cabinet. The effect's output fades out at the old place
        and in at the new one. Its input fades as well, or the effect would repeat a sudden change as a click. */
    class PlaceSwitch
    {
    public:
        void prepare (double sampleRate, bool afterCab) noexcept;

        /** Runs the effect if it is at this place. */
        template <typename Effect>
        void
        process (const AudioBlock& block, const BlockBuffer& buffer, bool wantsAfterCab, Place here, Effect&&) noexcept;
        /** Returns whether the effect should be after the cabinet. An effect that is off stays where it is, so that its
            tail can die away. */
        bool shouldBeAfterCab (bool isOn, bool afterCab) const noexcept { return isOn ? afterCab : isAfter; }
        /** True unless the effect is still moving to the wanted place. */
        bool hasArrived (bool wantsAfterCab) const noexcept { return isAfter == wantsAfterCab; }

    private:
        bool isAfter = false;
        float fadeLevel = 1.0f; // at the end of the last block
        StageFader fader;
    };

    template <typename Effect, typename Settings>
    void run (Effect&, dsp::EffectSlot&, const Settings& wanted, bool present, const AudioBlock& block) noexcept;
    void runDelay (const AudioBlock& block, const BlockContext& context) noexcept;
    void runReverb (const AudioBlock& block, const BlockContext& context) noexcept;

    const Product& product;
    chorus::Chorus chorus;
    phaser::Phaser phaser;
    delay::Delay delay;
    reverb::Reverb reverb;
    dsp::EffectSlot delaySlot, reverbSlot; // for bass editions
    PlaceSwitch phaserPlace, delayPlace, reverbPlace;
    BlockBuffer dry; // input of the effect that changes its place

    double rate = 48000.0;
    bool chorusReady = false;
    bool delayReady = false;
    bool reverbReady = false;
};

} // namespace wrenamp
