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

/** Measures the alignment of the playing device's captures in the background and passes the results to the rig player.
    Message thread only. */
class CaptureFits
{
public:
    using Pack = device::DeviceLibrary::Pack;
    using CleanMatches = std::map<std::string, mossgate::rigplayer::CleanMatch>; // by capture file

    explicit CaptureFits (mossgate::rigplayer::RigPlayer& player) : rig (player) {}
    ~CaptureFits() { interrupt(); }

    /** Call when another device has been selected, with nullptr for none. Applies the results of earlier measurements,
        or else queues the captures of the device to be measured. */
    void planFits (std::shared_ptr<const Pack>);

    /** Call regularly while no capture is being loaded. Measures the next capture on the pool, or synchronously if the
        pool is null. */
    void serveFit (juce::ThreadPool*);

    /** Stops the running measurement to free the pool for a load. The capture is measured again later. */
    void interrupt();

    bool isBusy() const noexcept { return runningFit != nullptr; }

private:
    /** A capture that is still to be measured. */
    struct FitAsk
    {
        std::shared_ptr<const Pack> pack;
        device::RigFile file;
        double inputDb = 0.0; // input level of the device, added to that of the capture
        mossgate::rigplayer::Alignment alignment;
    };

    using StopFlag = std::atomic<bool>;

    static CleanMatches fitOne (const FitAsk&, const StopFlag&);
    void storeCleanMatches (int generation, const CleanMatches&);

    mossgate::rigplayer::RigPlayer& rig;
    std::deque<FitAsk> fitQueue;
    std::shared_ptr<StopFlag> runningFit; // stop flag of the running measurement; null while there is none
    int fitGeneration = 0;                // changes with each device, so that results for an earlier one can be dropped
    CleanMatches cleanMatches;
    juce::String catalogueKey;
    std::map<juce::String, CleanMatches> catalogue; // results since the program started, by device
    platform::PoolWork work;
};

} // namespace wrenamp::core
