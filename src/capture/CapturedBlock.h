#pragma once

#include "capture/CaptureFits.h"
#include "capture/RigPlayer.h"
#include "library/DeviceLibrary.h"
#include "platform/PoolWork.h"

#include <array>
#include <atomic>
#include <functional>
#include <memory>

namespace wrenamp::core
{

/** A selector of the current device that has something to choose from. */
struct SelectorChoice
{
    juce::String name;
    juce::StringArray options; // the values that the rig player takes
    int current = 0;
    bool isCaptured = false; // the capture that plays names the option that it was made with
};

using SelectorList = juce::Array<SelectorChoice>;

/** The devices that the amplifier offers and the one that it plays: hands the device to the rig player and loads its
    captures on a worker thread.

    Everything here belongs to the message thread, the gains of the two sides aside.
*/
class CapturedBlock
{
public:
    using Pack = device::DeviceLibrary::Pack;

    mossgate::rigplayer::RigPlayer rig;

    juce::Array<Pack> devices;              // in menu order
    juce::String missingDeviceId;           // a device that the state asks for and the library lacks: silence
    std::function<void()> onModelInstalled; // told after a capture was loaded

    // The device

    /** Makes a device current: the first one when there is none at the index. */
    void select (int newIndex);

    /** After the list was read again: the same, but a device whose files are as they were plays on. */
    void selectAgain (int newIndex);

    /** Takes back a wish for a device that the library lacks; the next `select` counts as a change again. */
    void forgetMissingDevice();

    int currentIndex() const { return index; }   // as it was asked for, -1 for none
    int playingIndex() const { return playing; } // of the device that is here, -1 for none
    /** Grows with every selection, which sets all controls of the device back to their defaults. */
    int getSelections() const { return selections; }
    juce::String deviceName() const; // empty without a device
    /** A capture that should be heard could not be loaded. The device may have been installed again since. */
    bool isBroken() const { return ! rig.getBrokenName().empty(); }
    /** Something is being loaded or measured. */
    bool isBusy() const { return loads.isBusy() || fits.isBusy(); }

    const std::shared_ptr<const Pack>& selectedPack() const { return pack; } // null without a device

    /** Whether one of the device's controls shapes the tone, see `shapesTone`. */
    bool hasAudibleTone() const { return audibleTone; }

    SelectorList selectorChoices() const;

    /** Sets every tone control of the device back to its default. The dial, the selectors and the blend stay. */
    void reapplyRigEntries();

    /** Takes over the output levels of the captures that the two sides play. */
    void applyEntryLevels();

    /** What a side's capture is multiplied with after the stage. Any thread. */
    float sideGain (int side) const { return sideGains[static_cast<size_t> (side)].load (std::memory_order_relaxed); }

    // Work in the background

    /** Call regularly: starts the next load on the pool, one at a time. Without a pool it loads all that is wanted
       before it returns.
    */
    void pump (juce::ThreadPool* pool);

    /** Call regularly, after `pump`: measures the next capture on the pool while there is nothing to load, or at once
        without a pool.
    */
    void serveFit (juce::ThreadPool* pool);

private:
    const device::DeviceLibrary::Device* pickDevice();
    void installPreparedModel (mossgate::rigplayer::RigPlayer::Loaded loaded);

    int index = -1;
    int playing = -1;
    int selections = 0;
    std::shared_ptr<const Pack> pack;
    juce::String fingerprint; // of the device that plays
    bool audibleTone = false;
    std::array<std::atomic<float>, 2> sideGains { 1.0f, 1.0f };

    CaptureFits fits { rig };
    platform::PoolWork loads;
};

} // namespace wrenamp::core
