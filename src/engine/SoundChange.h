#pragma once

#include "capture/RigPlayer.h"
#include "engine/AudioBlock.h"

#include <atomic>

namespace wrenamp
{

/** Switches from one sound to another, that is to another snapshot, preset or device. The old sound plays on with its
    own settings until the next capture and cabinet response are ready, but for no longer than a second. Then the
    amplifier fades out, all settings change at once during the silence, and the new sound fades in as soon as its
    capture is ready. When a device is removed without a successor, its sound ends at once. */
class SoundChange
{
public:
    explicit SoundChange (const mossgate::rigplayer::RigPlayer& rigThatPlays) : rig (rigThatPlays) {}

    /** Message thread only. Call begin() before and end() after writing the controls of another sound. */
    void begin() noexcept
    {
        sequence.fetch_add (1, std::memory_order_relaxed);
        // A thread that reads one of the new controls then also reads the new count.
        std::atomic_thread_fence (std::memory_order_release);
    }
    void end() noexcept { sequence.fetch_add (1, std::memory_order_release); }

    /** Call only while audio is stopped. */
    void prepare (double sampleRate) noexcept;

    // Audio thread

    /** True from the start of a change until the next sound has faded in. */
    bool isUnderWay() const noexcept
    {
        return isPending || fadeGain.get() < 1.0f || sequence.load (std::memory_order_relaxed) != lastSequence
               || rig.getDeviceNumber() != lastDevice || rig.isFadingOutDevice();
    }

    /** Call once per block. Returns how the block applies changed settings. */
    dsp::Pace next (int numSamples, bool needsCaptures, bool awaitsCabinet) noexcept;

    /** Call after a jump. The next `numSamples` samples behind the amplifier still belong to the old sound, because of
        the latency, and are muted. */
    void skip (int numSamples) noexcept { samplesToMute = numSamples; }

    /** Applies the fade. Call after the amplifier and before delay and reverb, so that their tails go on. */
    void fade (const AudioBlock& block) noexcept { fadeGain.process (block, isFading ? 0.0f : 1.0f); }

private:
    bool detectChange (bool needsCaptures) noexcept;

    const mossgate::rigplayer::RigPlayer& rig;
    std::atomic<unsigned> sequence { 0 }; // odd while the controls change
    unsigned lastSequence = 0;
    int lastDevice = 0;
    bool isPending = false; // the old settings are still in use
    bool isCutOff = false;  // the sound device was restarted, which ended the old sound
    bool isFading = false;
    int samplesToMute = 0;                       // samples of the old sound that are still to be muted
    int samplesToWait = 0, maxSamplesToWait = 0; // for a slow capture
    BlockGain fadeGain;
};

} // namespace wrenamp
