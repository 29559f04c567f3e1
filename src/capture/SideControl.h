#pragma once

#include "capture/Ramps.h"
#include "capture/RigStatus.h"
#include "dsp/FadingDelay.h"
#include "dsp/Smoothing.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <utility>

namespace mossgate::rigplayer
{

/** What the two sides are to play. Models count from 1; 0 is none. */
struct WantedSides
{
    std::array<std::uint16_t, 2> models {};
    float weight = 0.0f; // of side 1

    /** The model that is to be heard most. */
    int getLoudest() const noexcept { return models[weight < 0.5f ? 0 : 1]; }

    bool operator== (const WantedSides&) const = default;
};

/** A model that was put on a side. */
struct InstalledModel
{
    int side = 0;
    int model = 0;
    std::int64_t warmUpSamples = 0; // it is not heard before
    int delay = 0;
};

/** Decides which side holds which capture, when a side needs another one, and how the sound moves between them: a side
    is loaded while the other is heard, and heard once it has warmed up. The loading is done by the message thread,
   which answers one request at a time.
*/
class SideControl
{
public:
    explicit SideControl (RigStatus& statusToUpdate) : status (statusToUpdate) {}

    // Message thread

    void want (const WantedSides& newSides) noexcept { wanted.store (newSides, std::memory_order_release); }

    /** From here on models with lower numbers are those of a device that has gone. They are heard while the sound is to
        stay, and otherwise make way at once. */
    void startDevice (int firstOfItsModels) noexcept { firstModel.store (firstOfItsModels, std::memory_order_release); }

    /** Another number for each device after the first. Any thread. */
    int getDevice() const noexcept { return firstModel.load (std::memory_order_acquire); }

    /** How long the model is to wait for the other side's. */
    void wantDelay (int side, int model, int delay) noexcept;

    struct Request
    {
        int model = 0; // 0 is no request
        int side = 0;
    };

    Request getRequest() const noexcept;

    /** Answers the request. The model must already be in place. */
    void installed (const InstalledModel& model) noexcept;

    /** Answers the request of this side: its model cannot be had. */
    void failed (int side) noexcept;

    /** Has the audio thread fade out and forget what the sides hold. */
    void reset() noexcept;

    /** Any thread. */
    bool isResetPending() const noexcept { return resetRequested.load (std::memory_order_acquire); }

    // While no audio runs

    /** Takes over what is still pending. */
    void prepare (double sampleRate) noexcept;

    int loadedModel (int side) const noexcept { return sides[static_cast<size_t> (side)].model; }

    /** For a model that was prepared anew. */
    void refresh (const InstalledModel& model) noexcept;

    // Audio thread

    /** Takes the answer to a request. To be called before the models in place are looked up. */
    void beginCall() noexcept;

    /** Takes notice of a reset. True while everything must stay as it is, because the old device is still fading out.
       To be called after the models in place were looked up. */
    bool noticeReset() noexcept;

    /** Follows the reset that was noticed, or else an answer, if there is one. Only when nothing is fading out.
        True after a reset: the models that were looked up are of no use then. */
    bool settle() noexcept;

    enum class Source
    {
        Captures,
        Nothing,     // silence
        CleanSignal, // there is no device
        OldDevice    // it fades out
    };

    /** Whether anything is heard at all. */
    bool isHeard() const noexcept { return gain > 0.0f; }
    /** Whether a capture of the last device is still heard. */
    bool isLastDeviceHeard() const noexcept;

    /** Moves on by one chunk. While the sound is to stay, the capture that will be heard most is made ready beside it.
     */
    Morph advance (int numSamples, Source source, wrenamp::dsp::Pace pace, float nextInputGain) noexcept;

    /** Whether that capture could be heard at once, or never will be. */
    bool isReadyForWanted() const noexcept;

    bool isActive (int side) const noexcept { return ! sides[static_cast<size_t> (side)].idle; }
    const wrenamp::dsp::FadingDelay& getDelay (int side) const noexcept { return delays[static_cast<size_t> (side)]; }

    /** Whether what the side sounded like before is of no use any more. True once. */
    bool takeForgotten (int side) noexcept { return std::exchange (forgotten[static_cast<size_t> (side)], false); }

    /** After the captures of a chunk have run. */
    void finishChunk (int numSamples) noexcept;

private:
    struct Side
    {
        int model = 0;
        std::int64_t warmed = 0; // samples that the model has heard
        std::int64_t warmUp = 0; // samples that it needs
        std::int64_t unheard = 0;
        bool idle = false;
        int failedModel = 0;
        int requestedModel = 0; // 0 once it is here or could not be had

        bool isLoading() const noexcept { return requestedModel != 0; }
        bool isReady() const noexcept { return model != 0 && ! isLoading() && ! idle && warmed >= warmUp; }
    };

    struct WantedDelay
    {
        std::int32_t model = 0;
        std::int32_t samples = 0;
    };

    static_assert (std::atomic<WantedSides>::is_always_lock_free && std::atomic<WantedDelay>::is_always_lock_free);

    void install (const InstalledModel& model) noexcept;
    void jumpTo (int side, int delay) noexcept;
    bool isFromThisDevice (int model) const noexcept { return model >= getDevice(); }
    bool isFromLastDevice (size_t side) const noexcept;
    void forgetLastDevice() noexcept;
    bool followWanted() noexcept;
    float makeRoom (float nextInputGain) noexcept;
    size_t freeSide() const noexcept { return mix <= 0.5f ? 1 : 0; }
    float mixTarget() const noexcept;
    bool wantsLoad (size_t side) const noexcept;
    bool canTakeOver (size_t side) const noexcept;
    void updateDelays (Ramp mixRamp) noexcept;
    void updateIdle (Ramp mixRamp, bool changed, int numSamples) noexcept;
    void updateStatus (Ramp mixRamp) noexcept;

    RigStatus& status;

    std::atomic<WantedSides> wanted { WantedSides() };
    std::array<std::atomic<WantedDelay>, 2> wantedDelays { WantedDelay(), WantedDelay() };
    std::atomic<int> firstModel { 1 };
    std::atomic<bool> resetRequested { false };
    std::atomic<std::uint32_t> request { 0 }; // twice the model, plus the side
    std::atomic<int> failure { 0 };           // side, counted from 1
    std::atomic<bool> answered { false };
    InstalledModel answer; // valid while answered is set

    double rate = 0.0;
    std::int64_t holdLength = 0; // samples after which an unheard side rests
    int fadeLength = 1;

    std::array<Side, 2> sides;
    std::array<wrenamp::dsp::FadingDelay, 2> delays;
    std::array<bool, 2> forgotten {};
    WantedSides lastWanted;
    std::array<int, 2> planned {}; // the models that the sides are to hold for now
    bool needsFresh = false;       // see makeRoom
    bool isFresh = false;
    bool hasAnswer = false;
    bool hasReset = false;
    int nextRequest = -1; // the side that needs a model
    float mix = 0.0f;
    float gain = 0.0f;
};

} // namespace mossgate::rigplayer
