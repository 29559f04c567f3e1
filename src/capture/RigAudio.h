#pragma once

#include "capture/BandEqualiser.h"
#include "capture/CleanBlend.h"
#include "capture/ModelTable.h"
#include "capture/NamStage.h"
#include "capture/ResponseFilter.h"
#include "capture/RigCutFilters.h"
#include "capture/SideControl.h"
#include "dsp/DelayLine.h"
#include "dsp/Smoothing.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

namespace mossgate::rigplayer
{

/** The audio-thread half of the rig player. The message thread passes models and settings to it through its public
    members. */
class RigAudio
{
public:
    /** Objects that the audio thread uses and the message thread owns. To replace one, exchange the pointer and pass
        the old object to a `RetiredObjects`, which frees it later. */
    std::array<std::atomic<nam::NamStage*>, 2> stages { nullptr, nullptr };
    std::atomic<const ModelTable*> table { nullptr };

    /** Counts the calls of `process`, except those in which the old device fades out. */
    std::uint64_t getEpoch() const noexcept { return epoch.load (std::memory_order_seq_cst); }

    /** Returns whether an object that was replaced at epoch `stamp` is no longer in use. If the old device begins to
        fade out in the next call, the object stays in use, and the epoch does not change before the end of the fade. */
    bool hasPassed (std::uint64_t stamp) const noexcept { return getEpoch() > stamp + 1; }

    std::atomic<bool> hasDevice { false }; // if false, the clean signal passes through

    SmoothedGain deviceInputGain, gainBeyondSteps, deviceOutputGain;
    std::array<SmoothedGain, 2> sideInputGains; // applied with level compensation only
    std::array<BandEqualiser, 2> bands;         // before and after the captures, like `curves`
    std::array<ResponseFilter, 2> curves;
    RigCutFilters cutFilters;

    /** The dry/wet mix of the device itself: the input of its captures is added to their output. */
    struct DryPath
    {
        SmoothedGain dry { 0.0f };
        SmoothedGain wet;
        ResponseFilter curve;
    } dryPath;

    CleanBlend cleanBlend;
    RigStatus status;
    SideControl sides { status };

    struct Settings
    {
        bool muted = false;
        bool levelCompensation = false;
        wrenamp::dsp::Pace pace = wrenamp::dsp::Pace::glide; // how changes of the controls are applied
        float nextInputGain = 1.0f; // input gain of the next sound, divided by that of the present one
    };

    /** Call only while `process` is not running. Returns false when the number of channels is not supported. */
    bool prepare (double sampleRate, int maxBlockSize, int numChannels, Settings newSettings);

    void process (float* const* channels, int numChannels, int numSamples, Settings newSettings) noexcept;

private:
    static constexpr int maxChannels = 2;
    using Buffers = std::array<std::vector<float>, maxChannels>;
    using Pointers = std::array<float*, maxChannels>;

    void beginCall (int numChannels) noexcept;
    void updateGains (bool atOnce) noexcept;
    void processChunk (const Pointers& channels, int numChannels, int numSamples) noexcept;
    Pointers copyClean (const Pointers& channels, int numSamples) noexcept;
    void runCaptures (
        const Pointers& channels, int numChannels, int numSamples, const Morph& morph, float nextInputGain) noexcept;
    void blendDryPath (
        const Pointers& clean, const Pointers& channels, Ramp gain, int numSamples, double smoothing) noexcept;
    void countSilence (const Pointers& channels, int numChannels, int numSamples) noexcept;

    std::atomic<std::uint64_t> epoch { 0 };

    bool prepared = false;
    double rate = 48000.0;
    int maxBlock = 0;
    int preparedChannels = 0;
    int lastChannels = 0;

    /** The objects in use by the present call. */
    std::array<nam::NamStage*, 2> playingStages {};
    const ModelTable* playingTable = nullptr;
    bool isFadingOutDevice = false;                          // the old device fades out
    wrenamp::dsp::Pace tonePace = wrenamp::dsp::Pace::glide; // of the gains and filters around the captures
    Settings settings;

    std::array<std::array<wrenamp::dsp::DelayHistory, maxChannels>, 2> alignment; // for each side
    std::array<ModelMatch, 2> matches;                                            // of the models on the two sides
    std::vector<wrenamp::dsp::DelayLine> cleanDelays; // delay the clean signal by the latency of the captures
    Buffers cleanCopies, sideOneCopies, spares;       // `spares` replace missing channels
};

/** Keeps objects that were taken away from the audio thread until it no longer uses them. Message thread only. */
template <typename Type>
class RetiredObjects
{
public:
    explicit RetiredObjects (const RigAudio& audioThatPlayedIt) : audio (audioThatPlayedIt) {}

    void add (std::unique_ptr<Type> object) { entries.push_back ({ std::move (object), audio.getEpoch() }); }

    /** Call regularly. */
    void freeUnused()
    {
        std::erase_if (entries, [this] (const auto& old) { return audio.hasPassed (old.epoch); });
    }

    /** Frees everything. Call only while audio is stopped. */
    void clear() { entries.clear(); }

private:
    struct Entry
    {
        std::unique_ptr<Type> object;
        std::uint64_t epoch;
    };

    const RigAudio& audio;
    std::vector<Entry> entries;
};

} // namespace mossgate::rigplayer
