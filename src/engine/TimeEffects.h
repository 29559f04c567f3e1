#pragma once

#include "dsp/EffectSlot.h"
#include "engine/ChainTurn.h"
#include "engine/Lanes.h"

namespace wrenamp
{

/** Chorus, phaser, delay and reverb in the chain. All but the chorus have their place before or behind the cabinet. */
class TimeEffects
{
public:
    enum class Place
    {
        beforeCab,
        afterCab
    };

    explicit TimeEffects (const Product& productToPlay) : product (productToPlay) {}

    void prepare (double sampleRate, int maximumSamples, int numLanes, const ChainSettings& settings);

    /** In front of a block in which a new sound takes over: the echoes of the last one stay as loud as they were,
       although a gain behind them has changed by 1 / `gain`. */
    void jumpTo (const ChainSettings& settings, float gain) noexcept
    {
        delay.jumpTo (settings.delay, gain);
        reverb.jumpTo (settings.reverb, gain);
    }

    /** To be called at both places of each block. */
    void process (const Lanes& block, Place here, const ChainTurn& turn) noexcept;

    /** How long the echoes and the room still sound. Any thread. */
    double getTailSeconds() const noexcept { return delay.getTailSeconds() + reverb.getTailSeconds(); }

    dsp::SweepTrail& getChorusTrail() noexcept { return chorus.trail; }

private:
    /** On which side of the cabinet an effect is heard. When it moves, what it adds fades out here and in there. So
       does what it hears, or the jump between the two sounds would come back with its echoes. */
    class Side
    {
    public:
        void prepare (double sampleRate, bool afterCab) noexcept;

        /** Runs the effect if this is its side. */
        template <typename Effect>
        void process (const Lanes& block, const LaneBuffer& room, bool wantsAfterCab, Place here, Effect&&) noexcept;
        /** Where an effect belongs: what is switched off rings out where it is. */
        bool placeOf (bool isOn, bool afterCab) const noexcept { return isOn ? afterCab : isAfter; }
        bool isThere (bool wantsAfterCab) const noexcept { return isAfter == wantsAfterCab; }

    private:
        bool isAfter = false;
        float heard = 1.0f; // at the end of the last block
        StageFader fader;
    };

    template <typename Effect, typename Settings>
    void run (Effect&, dsp::EffectSlot&, const Settings& wanted, bool present, const Lanes& block) noexcept;
    void runDelay (const Lanes& block, const ChainTurn& turn) noexcept;
    void runReverb (const Lanes& block, const ChainTurn& turn) noexcept;

    const Product& product;
    chorus::Chorus chorus;
    phaser::Phaser phaser;
    delay::Delay delay;
    reverb::Reverb reverb;
    dsp::EffectSlot delaySlot, reverbSlot; // of a bass
    Side phaserSide, delaySide, reverbSide;
    LaneBuffer spare;

    double rate = 48000.0;
    bool chorusReady = false;
    bool delayReady = false;
    bool reverbReady = false;
};

} // namespace wrenamp
