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

/** The audio-thread half of the rig player, with the places where the message thread leaves what it is to play. */
class RigAudio
{
public:
    /** What the audio thread plays belongs to the message thread. Exchange the pointer, and give what it held to a
        `LeftBehind`.
    */
    std::array<std::atomic<nam::NamStage*>, 2> stages { nullptr, nullptr };
    std::atomic<const ModelTable*> table { nullptr };

    std::uint64_t getEpoch() const noexcept { return epoch.load (std::memory_order_seq_cst); }

    /** One call more than the next, because the old device may have to fade out in that one. */
    bool hasPassed (std::uint64_t stamp) const noexcept { return getEpoch() > stamp + 1; }

    std::atomic<bool> hasDevice { false }; // without one the clean signal is heard

    LevelGain inputLevel, driveLevel, outputLevel;
    std::array<LevelGain, 2> sideLevels; // in force with level compensation
    std::array<BandEqualiser, 2> bands;  // before and after the captures, as the next two
    std::array<ResponseFilter, 2> curves;
    RigCutFilters cutFilters;

    /** The device's own blend of the signal that enters its captures with the one that leaves them. */
    struct DryPath
    {
        LevelGain dry { 0.0f };
        LevelGain wet;
        ResponseFilter curve;
    } dryPath;

    CleanBlend cleanBlend;
    RigStatus status;
    SideControl sides { status };

    struct Settings
    {
        bool muted = false;
        bool levelCompensation = false;
        wrenamp::dsp::Pace pace = wrenamp::dsp::Pace::glide; // at which it follows the message thread
        float nextInputGain = 1.0f;                          // how much louder the next capture will hear the guitar
    };

    /** Call only while `process` is not running. Returns whether it can play at all. */
    bool prepare (double sampleRate, int maxBlockSize, int numChannels, Settings newSettings);

    void process (float* const* channels, int numChannels, int numSamples, Settings newSettings) noexcept;

private:
    static constexpr int maxChannels = 2;
    using Buffers = std::array<std::vector<float>, maxChannels>;
    using Pointers = std::array<float*, maxChannels>;

    void beginCall (int numChannels) noexcept;
    void followLevels (bool atOnce) noexcept;
    void processChunk (const Pointers& channels, int numChannels, int numSamples) noexcept;
    Pointers copyClean (const Pointers& channels, int numSamples) noexcept;
    void runCaptures (
        const Pointers& channels, int numChannels, int numSamples, const Morph& morph, float nextInputGain) noexcept;
    void
    blendDryPath (const Pointers& clean, const Pointers& channels, Ramp heard, int numSamples, double left) noexcept;
    void countSilence (const Pointers& channels, int numChannels, int numSamples) noexcept;

    std::atomic<std::uint64_t> epoch { 0 };

    bool prepared = false;
    double rate = 48000.0;
    int maxBlock = 0;
    int preparedChannels = 0;
    int lastChannels = 0;

    /** What this call plays. */
    std::array<nam::NamStage*, 2> playingStages {};
    const ModelTable* playingTable = nullptr;
    bool leaving = false;
    wrenamp::dsp::Pace tonePace = wrenamp::dsp::Pace::glide; // of the levels and filters around the captures
    Settings settings;

    std::array<std::array<wrenamp::dsp::DelayHistory, maxChannels>, 2> alignment; // for each side
    std::array<ModelMatch, 2> matches;                                            // of the models that the sides hold
    std::vector<wrenamp::dsp::DelayLine> cleanDelays; // make the clean signal as late as the captures
    Buffers cleanCopies, sideOneCopies, spares;
};

/** What was taken away from the audio thread, until nobody can be using it any more. For the message thread. */
template <typename Type>
class LeftBehind
{
public:
    explicit LeftBehind (const RigAudio& audioThatPlayedIt) : audio (audioThatPlayedIt) {}

    void add (std::unique_ptr<Type> object) { left.push_back ({ std::move (object), audio.getEpoch() }); }

    /** Call regularly. */
    void freeUnused()
    {
        std::erase_if (left, [this] (const auto& old) { return audio.hasPassed (old.epoch); });
    }

    /** Frees everything. Call only while no audio runs. */
    void clear() { left.clear(); }

private:
    struct Entry
    {
        std::unique_ptr<Type> object;
        std::uint64_t epoch;
    };

    const RigAudio& audio;
    std::vector<Entry> left;
};

} // namespace mossgate::rigplayer
