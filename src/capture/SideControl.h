#pragma once

#include "capture/Ramps.h"
#include "capture/RigStatus.h"
#include "dsp/FadingDelay.h"
#include "dsp/Smoothing.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <utility>

namespace mossgate::rigplayer
{

/** The models that the two sides should play, and their mix. Models are numbered from 1; 0 means none. */
struct WantedSides
{
    std::array<std::uint16_t, 2> models {};
    float weight = 0.0f; // of side 1

    /** Returns the side with the larger weight. */
    size_t getMainSide() const noexcept { return weight < 0.5f ? 0 : 1; }
    int getMainModel() const noexcept { return models[getMainSide()]; }

    bool operator== (const WantedSides&) const = default;
};

/** A model that the message thread has placed on a side. */
struct InstalledModel
{
    int side = 0;
    int model = 0;
    std::int64_t warmUpSamples = 0; // the model must play for so long before it becomes audible
    int delay = 0;                  // alignment delay in samples
};

/** Controls which capture plays on which side, and the crossfade between the two sides. A new capture is placed on the
    inaudible side and becomes audible once it has warmed up. The audio thread requests the captures; the message thread
    loads them and answers one request at a time. */
class SideControl
{
public:
    explicit SideControl (RigStatus& statusToUpdate) : status (statusToUpdate) {}

    // Message thread

    void setWanted (const WantedSides& newSides) noexcept { latestWanted.store (newSides, std::memory_order_release); }

    /** Starts another device: models with lower numbers now belong to a previous one. They are faded out at once,
        except with Pace::stay. */
    void startDevice (int firstOfItsModels) noexcept { firstModel.store (firstOfItsModels, std::memory_order_release); }

    /** Returns the number of the device's first model, which changes with each device after the first. Thread-safe. */
    int getFirstModel() const noexcept { return firstModel.load (std::memory_order_acquire); }

    /** Sets the alignment delay of a side in samples. It applies only while the side has this model. */
    void setWantedDelay (int side, int model, int delay) noexcept;

    struct Request
    {
        int model = 0; // 0 is no request
        int side = 0;
    };

    Request getRequest() const noexcept;

    /** Answers the request. The model must already be stored in RigAudio::stages. */
    void reportInstalled (const InstalledModel& model) noexcept;

    /** Answers the request for this side: the model cannot be loaded. */
    void reportFailure (int side) noexcept;

    /** Requests that the audio thread fades out the output and then clears both sides. */
    void requestReset() noexcept { resetRequested.store (true, std::memory_order_seq_cst); }

    /** Thread-safe. */
    bool isResetPending() const noexcept { return resetRequested.load (std::memory_order_seq_cst); }

    // Only while audio is stopped

    /** Applies a pending answer or reset. */
    void prepare (double sampleRate) noexcept;

    int loadedModel (int side) const noexcept { return sides[static_cast<size_t> (side)].model; }

    /** Updates the warm-up time and the delay of a model that was prepared again. */
    void refresh (const InstalledModel& model) noexcept;

    // Audio thread

    /** Returns the model that has been installed to answer a request, if there is one. */
    std::optional<InstalledModel> takeAnswer() noexcept;

    /** Makes this the model of its side and starts its warm-up. */
    void install (const InstalledModel& model) noexcept;

    /** Carries out the requested reset: clears both sides. Call only while the output is faded out. */
    void carryOutReset() noexcept;

    enum class Source
    {
        Captures,
        Nothing,     // silence
        CleanSignal, // there is no device
        OldDevice    // a removed device that fades out
    };

    /** Returns false while the output is faded out completely. */
    bool isAudible() const noexcept { return gain > 0.0f; }
    /** Returns whether a capture of the previous device is still audible. */
    bool isPreviousDeviceAudible() const noexcept;

    /** Advances by one chunk and returns its crossfade. With Pace::stay, the present capture keeps playing on one side,
        while the next one is loaded and warmed up on the other. `nextInputGain` is the input gain of the next
        sound, divided by that of the present one. */
    Morph advance (int numSamples, Source source, wrenamp::dsp::Pace pace, float nextInputGain) noexcept;

    /** Returns whether the next capture has warmed up, or can never play. */
    bool isNextCaptureReady() const noexcept;

    bool isActive (int side) const noexcept { return ! sides[static_cast<size_t> (side)].idle; }
    const wrenamp::dsp::FadingDelay& getDelay (int side) const noexcept { return delays[static_cast<size_t> (side)]; }

    /** Returns whether the history of the side's delays must be cleared, and resets this flag. */
    bool takeHistoryReset (int side) noexcept
    {
        return std::exchange (needsHistoryReset[static_cast<size_t> (side)], false);
    }

    /** Call after the captures have processed the chunk. */
    void advanceDelays (int numSamples) noexcept;

private:
    struct Side
    {
        // Model numbers; 0 for none
        int model = 0;          // on this side now
        int plannedModel = 0;   // to be on this side in this chunk
        int requestedModel = 0; // being loaded
        int failedModel = 0;    // could not be loaded

        // Numbers of samples
        std::int64_t warmUpDone = 0;       // since the start of the warm-up
        std::int64_t warmUpLength = 0;     // that the warm-up takes
        std::int64_t inaudibleSamples = 0; // for which the side has been ready but inaudible

        bool idle = false; // not processed, because inaudible for some time

        bool isLoading() const noexcept { return requestedModel != 0; }
        bool isReady() const noexcept { return model != 0 && ! isLoading() && ! idle && warmUpDone >= warmUpLength; }

        bool needsLoad() const noexcept
        {
            return plannedModel != 0 && plannedModel != model && plannedModel != failedModel;
        }
        /** Returns whether the side has its planned model or can still load it. */
        bool canTakeOver() const noexcept { return plannedModel != 0 && (plannedModel == model || needsLoad()); }
    };

    /** The models and the mix to aim for in a chunk: either those of the wanted sound, or those that hold the present
        one. */
    struct Plan
    {
        std::array<int, 2> models; // for the two sides
        float mix;                 // to move to
    };

    /** The warm-up of the next capture at a lower input level, see updateQuietWarmUp(). */
    enum class QuietWarmUp
    {
        notNeeded,
        pending, // waits until the free side is inaudible
        begun
    };

    struct WantedDelay
    {
        std::int32_t model = 0;
        std::int32_t samples = 0;
    };

    static_assert (std::atomic<WantedSides>::is_always_lock_free && std::atomic<WantedDelay>::is_always_lock_free
                   && std::atomic<Request>::is_always_lock_free);

    // The steps of `advance`
    void takeFailure() noexcept;
    bool updateWanted() noexcept;
    void forgetPreviousDevice() noexcept;
    void updateQuietWarmUp (wrenamp::dsp::Pace pace, float nextInputGain) noexcept;
    Plan planHeldSound() const noexcept;
    Plan planWantedSound() const noexcept;
    bool canKeepPlaying (Ramp mixRamp, wrenamp::dsp::Pace pace) const noexcept;
    void updateIdle (Ramp mixRamp, bool hasChanged, int numSamples) noexcept;
    void updateDelays (Ramp mixRamp) noexcept;
    void updateStatus (Ramp mixRamp) noexcept;
    void requestModel (bool wasFadedOut) noexcept;

    /** Returns the side with the smaller weight. */
    size_t freeSide() const noexcept { return mix <= 0.5f ? 1 : 0; }
    float wantedMix() const noexcept;
    bool mustLoadInPlace (size_t side) const noexcept;
    bool isFromThisDevice (int model) const noexcept { return model >= getFirstModel(); }
    bool isFromPreviousDevice (size_t side) const noexcept;
    void jumpTo (int side, int delay) noexcept;

    RigStatus& status;

    std::atomic<WantedSides> latestWanted { WantedSides() };
    std::array<std::atomic<WantedDelay>, 2> wantedDelays { WantedDelay(), WantedDelay() };
    std::atomic<int> firstModel { 1 };
    std::atomic<bool> resetRequested { false };
    std::atomic<Request> request { Request() };
    std::atomic<int> failedSide { -1 }; // whose request has failed; -1 for none
    std::atomic<bool> answered { false };
    InstalledModel answer; // valid while answered is set

    double rate = 0.0;
    std::int64_t idleAfter = 0; // samples after which an inaudible side becomes idle
    int fadeLength = 1;

    std::array<Side, 2> sides;
    std::array<wrenamp::dsp::FadingDelay, 2> delays;
    std::array<bool, 2> needsHistoryReset {}; // see takeHistoryReset
    WantedSides wanted;                       // `latestWanted` as of this chunk
    QuietWarmUp quietWarmUp = QuietWarmUp::notNeeded;
    float mix = 0.0f; // weight of side 1
    float gain = 0.0f;
};

} // namespace mossgate::rigplayer
