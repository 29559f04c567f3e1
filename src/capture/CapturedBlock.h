#pragma once

#include "capture/RigPlayer.h"
#include "library/DeviceLibrary.h"

#include <juce_core/juce_core.h>

#include <array>
#include <atomic>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <string>

namespace wrenamp::core
{

/** A selector of the current device that has something to choose from. */
struct SelectorChoice
{
    juce::String name;
    juce::StringArray options; // the values that the rig player takes
    int current = 0;
};

using SelectorList = juce::Array<SelectorChoice>;

/** The devices that the amplifier offers and the one that it plays: hands the device to the rig player, loads its
   captures on a worker thread and measures how they lie in time.

    Everything here belongs to the message thread, site gains aside.
*/
class CapturedBlock
{
public:
    using Pack = device::DeviceLibrary::Pack;
    using CleanMatches = std::map<std::string, mossgate::rigplayer::CleanMatch>; // by capture file

    CapturedBlock() = default;
    ~CapturedBlock();

    mossgate::rigplayer::RigPlayer rig;

    juce::Array<Pack> devices;              // in menu order
    juce::String missingDeviceId;           // a device that the state asks for and the library lacks: silence
    std::function<void()> onModelInstalled; // told after a capture was loaded

    /** What the processor last passed on from its parameters. A new device makes it pass everything on again. */
    struct Applied
    {
        float dial = -1.0f;
        std::array<float, 6> tone { -1.0f, -1.0f, -1.0f, -1.0f, -1.0f, -1.0f };
        std::array<int, 2> selectors { -1, -1 };
    };
    Applied applied;

    // --- The device ---

    /** Makes a device current: the first one when there is none at the index. */
    void select (int newIndex);

    /** Takes back the wish for a device that the library lacks; the next `select` counts as a change again. */
    void forgetMissingDevice();

    int currentIndex() const { return index; } // as it was asked for, -1 for none
    const juce::String& deviceName() const { return name; }
    /** Something is being loaded or measured. */
    bool isBusy() const { return loading || runningFit != nullptr; }

    const std::shared_ptr<const Pack>& selectedPack() const { return pack; } // null without a device

    /** Whether a tone control of the device can change its sound. */
    bool hasAudibleTone() const { return audibleTone; }

    SelectorList selectorChoices() const;

    /** Sets every control of the device back to its default. */
    void reapplyRigEntries();

    /** Blends the captures along the dial, or switches between them. */
    void setSmooth (bool shouldBeSmooth);

    /** Takes over the output levels of the captures that the two sides play. */
    void applyEntryLevels();

    /** What a side's capture is multiplied with after the stage. Any thread. */
    float siteGain (int side) const { return siteGains[static_cast<size_t> (side)].load (std::memory_order_relaxed); }

    // --- Work in the background ---

    /** Call regularly: starts the next load on the pool, one at a time. Without a pool it loads all that is wanted
       before it returns.
    */
    void pump (juce::ThreadPool* pool);

    /** Call regularly, after `pump`: measures the next capture on the pool while there is nothing to load, or at once
        without a pool.
    */
    void serveFit (juce::ThreadPool* pool);

private:
    /** A capture that is still to be measured. */
    struct FitAsk
    {
        std::shared_ptr<const Pack> pack;
        device::RigFile file;
        double inputDb = 0.0; // what the device adds for all its captures
        mossgate::rigplayer::Alignment alignment;
    };

    using StopFlag = std::atomic<bool>;

    const device::DeviceLibrary::Device* pickDevice();
    void installPreparedModel (mossgate::rigplayer::RigPlayer::Loaded loaded);

    void planFits();
    static CleanMatches fitOne (const FitAsk& ask, const StopFlag& stop);
    void storeCleanMatches (int generation, const CleanMatches& results);

    int index = -1;
    juce::String name;
    std::shared_ptr<const Pack> pack;
    bool audibleTone = false;
    std::array<std::atomic<float>, 2> siteGains { 1.0f, 1.0f };
    bool loading = false;

    std::deque<FitAsk> fitQueue;
    std::shared_ptr<StopFlag> runningFit; // null while there is none
    int fitGeneration = 0;                // results for an earlier device are dropped
    CleanMatches cleanMatches;
    juce::String catalogueKey;
    std::map<juce::String, CleanMatches> catalogue; // what was measured since the program started, by device

    // Whatever comes back from the worker asks first whether this block is still here.
    std::shared_ptr<const bool> alive = std::make_shared<const bool> (true);
};

} // namespace wrenamp::core
