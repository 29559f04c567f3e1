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

/** A selector of the current device with more than one option. */
struct SelectorChoice
{
    juce::String name;
    juce::StringArray options; // the selector's values, as the rig player takes them
    int current = 0;
    bool isCaptured = false; // the playing capture states with which option it was made
};

using SelectorList = juce::Array<SelectorChoice>;

/** The amplifier's list of devices and its current device. Passes the device to the rig player and loads its captures
    on a worker thread.

    Message thread only, except for `sideOutputGain`. */
class CapturedBlock
{
public:
    using Pack = device::DeviceLibrary::Pack;

    mossgate::rigplayer::RigPlayer rig;

    juce::Array<Pack> devices;              // in menu order
    juce::String missingDeviceId;           // the name given to `select` for a missing device, otherwise empty
    std::function<void()> onModelInstalled; // called after a capture was loaded

    // The device

    /** Selects a device. An index out of range selects the first one. If `missingDevice` is given, mutes the output
        instead: the saved state names a device that is not in the library. */
    void select (int newIndex, const juce::String& missingDevice = {});

    /** Call after `devices` has been replaced by a new scan. Does the same as `select`, but a device whose files have
        not changed keeps playing and is not loaded again. */
    void selectAgain (int newIndex);

    int currentIndex() const { return index; }   // as passed to `select`, -1 for none
    int playingIndex() const { return playing; } // of the device that plays, -1 for none
    /** Returns the number of selections so far. Each one resets the device's controls to their defaults. */
    int getSelectionCount() const { return selections; }
    juce::String deviceName() const; // empty without a device
    /** Returns whether a capture that should play could not be loaded. `select` tries again. */
    bool isBroken() const { return ! rig.getBrokenName().empty(); }
    /** Returns whether a capture is being loaded or measured. */
    bool isBusy() const { return loads.isBusy() || fits.isBusy(); }

    const std::shared_ptr<const Pack>& selectedPack() const { return pack; } // null without a device

    /** Returns whether the device has controls that can replace the amplifier's equaliser, see `shapesTone`. */
    bool hasAudibleTone() const { return audibleTone; }

    SelectorList selectorChoices() const;

    /** Resets every tone control of the device to its default. The dial, the selectors and the blend do not change. */
    void reapplyRigEntries();

    /** Updates `sideOutputGain` from the output levels of the captures that the two sides play. */
    void applyEntryLevels();

    /** Returns the linear gain to be applied to a side's capture after the rig player. Thread-safe. */
    float sideOutputGain (int side) const
    {
        return sideOutputGains[static_cast<size_t> (side)].load (std::memory_order_relaxed);
    }

    // Work in the background

    /** Call regularly. Starts the next load on the pool; only one runs at a time. If the pool is null, loads all needed
        captures synchronously. */
    void pump (juce::ThreadPool* pool);

    /** Call regularly, after `pump`. While no capture is being loaded, measures the next one on the pool, or
        synchronously if the pool is null. */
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
    std::array<std::atomic<float>, 2> sideOutputGains { 1.0f, 1.0f };

    CaptureFits fits { rig };
    platform::PoolWork loads;
};

} // namespace wrenamp::core
