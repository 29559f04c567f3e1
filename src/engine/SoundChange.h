#pragma once

#include "capture/RigPlayer.h"
#include "engine/Lanes.h"

#include <atomic>

namespace wrenamp
{

/** One whole sound takes the place of another: a snapshot, a preset, a device. The old one plays on as it was until the
    next capture and the response of the next cabinet are ready, but for no longer than a second. Then the amplifier
   fades out, everything changes in that moment of silence, and the new sound fades in as soon as its capture is there.
   A device that no other one follows ends at once. */
class SoundChange
{
public:
    explicit SoundChange (const mossgate::rigplayer::RigPlayer& rigThatPlays) : rig (rigThatPlays) {}

    /** Message thread: before and after the controls of another sound take the place of the present ones. */
    void begin() noexcept
    {
        steps.fetch_add (1, std::memory_order_relaxed);
        std::atomic_thread_fence (std::memory_order_release); // whoever sees one of the new controls sees this too
    }
    void end() noexcept { steps.fetch_add (1, std::memory_order_release); }

    /** While no block runs. */
    void prepare (double sampleRate) noexcept;

    // Audio thread

    /** From the start of a change until the next sound has faded in. */
    bool isUnderWay() const noexcept
    {
        return isPending || heard.get() < 1.0f || steps.load (std::memory_order_relaxed) != lastStep
               || rig.getDeviceNumber() != lastDevice || rig.isLeaving();
    }

    /** How the next block follows the controls. */
    dsp::Pace next (int numSamples, bool needsCaptures, bool awaitsCabinet) noexcept;

    /** After a jump: so many samples from now on still belong to the old sound, and are not heard either. */
    void skip (int numSamples) noexcept { oldLeft = numSamples; }

    /** Behind the amplifier, so that echoes and rooms ring on. */
    void fade (const Lanes& block) noexcept { heard.process (block, isFading ? 0.0f : 1.0f); }

private:
    bool takeNews (bool needsCaptures) noexcept;

    const mossgate::rigplayer::RigPlayer& rig;
    std::atomic<unsigned> steps { 0 }; // odd while the controls change
    unsigned lastStep = 0;
    int lastDevice = 0;
    bool isPending = false; // the old settings are still in force
    bool isCutOff = false;  // the sound device has started anew: the old sound is gone
    bool isFading = false;
    int oldLeft = 0;                   // samples
    int patience = 0, longestWait = 0; // samples: some captures take long
    BlockGain heard;
};

} // namespace wrenamp
