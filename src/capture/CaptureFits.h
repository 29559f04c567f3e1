#pragma once

#include "capture/RigPlayer.h"
#include "platform/PoolWork.h"

#include <atomic>
#include <deque>
#include <map>
#include <memory>
#include <string>

namespace wrenamp::core
{

/** Measures in the background how the captures of the playing device lie in time against each other, and tells the rig
    player. Message thread. */
class CaptureFits
{
public:
    using Pack = device::DeviceLibrary::Pack;
    using CleanMatches = std::map<std::string, mossgate::rigplayer::CleanMatch>; // by capture file

    explicit CaptureFits (mossgate::rigplayer::RigPlayer& player) : rig (player) {}
    ~CaptureFits() { interrupt(); }

    /** Another device was selected: what is known of its captures counts at once, the rest is still to be measured.
        Null for none. */
    void planFits (std::shared_ptr<const Pack>);

    /** Call regularly while there is nothing better to do: measures the next capture on the pool, or at once without
        one. */
    void serveFit (juce::ThreadPool*);

    /** Makes way for something that the player hears. The measurement is made up for later. */
    void interrupt();

    bool isBusy() const noexcept { return runningFit != nullptr; }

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

    static CleanMatches fitOne (const FitAsk&, const StopFlag&);
    void storeCleanMatches (int generation, const CleanMatches&);

    mossgate::rigplayer::RigPlayer& rig;
    std::deque<FitAsk> fitQueue;
    std::shared_ptr<StopFlag> runningFit; // null while there is none
    int fitGeneration = 0;                // results for an earlier device are dropped
    CleanMatches cleanMatches;
    juce::String catalogueKey;
    std::map<juce::String, CleanMatches> catalogue; // what was measured since the program started, by device
    platform::PoolWork work;
};

} // namespace wrenamp::core
