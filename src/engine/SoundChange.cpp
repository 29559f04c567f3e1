#include "engine/SoundChange.h"

namespace wrenamp
{

void SoundChange::prepare (double sampleRate) noexcept
{
    const auto hasPlayed = maxSamplesToWait > 0;
    maxSamplesToWait = static_cast<int> (sampleRate);
    isPending = isCutOff = (detectChange (true) || isPending) && hasPlayed;
    samplesToWait = isPending ? maxSamplesToWait : 0;
    samplesToMute = 0;
    fadeGain.prepare (sampleRate, 0.005);
}

/** Returns whether another sound or device was chosen since the last call. */
bool SoundChange::detectChange (bool needsCaptures) noexcept
{
    // The caller has just read the controls. Read `sequence` only after them.
    std::atomic_thread_fence (std::memory_order_acquire);
    const auto newSequence = sequence.load (std::memory_order_acquire);
    const auto device = rig.getDeviceNumber();
    const auto isOtherSound = std::exchange (lastSequence, newSequence) != newSequence;
    const auto isOtherDevice = std::exchange (lastDevice, device) != device;
    return isOtherSound || (needsCaptures && (isOtherDevice || rig.isFadingOutDevice()));
}

dsp::Pace SoundChange::next (int numSamples, bool needsCaptures, bool awaitsCabinet) noexcept
{
    const auto isNew = detectChange (needsCaptures);
    if (isNew)
    {
        isPending = true;
        samplesToWait = maxSamplesToWait;
    }
    if (! isPending)
    {
        isFading = samplesToMute > 0;
        samplesToMute = std::max (0, samplesToMute - numSamples);
        return dsp::Pace::glide;
    }

    // Checked again for each block: the player may choose yet another sound before the old one has faded out.
    samplesToWait = std::max (0, samplesToWait - numSamples);
    const auto isOver = isCutOff || (needsCaptures && (rig.isFadingOutDevice() || ! rig.isAudible()));
    const auto hasCaptures = ! needsCaptures || ! rig.isAudible() || rig.isNextCaptureReady();
    const auto isReady = lastSequence % 2 == 0 && (samplesToWait == 0 || (hasCaptures && ! awaitsCabinet));
    isFading = isReady || isOver;
    if (isNew || ! isReady || fadeGain.get() > 0.0f)
        return dsp::Pace::stay;

    isPending = isCutOff = false;
    return dsp::Pace::jump;
}

} // namespace wrenamp
