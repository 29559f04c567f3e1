#pragma once

#include "capture/Alignment.h"
#include "capture/CaptureLoad.h"
#include "capture/ModelTable.h"
#include "capture/RigAudio.h"
#include "library/PackEntry.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

/** A model and the side that plays it. */
struct SideModel
{
    int model = 0;
    int side = 0;

    bool operator== (const SideModel&) const = default;
};

/** Manages the models of the playing device's captures: loads them in advance, aligns their latencies and passes them
    to the audio thread when it requests them. Models are numbered from 1; 0 means none.

    A part of the rig player: call only while holding its lock. */
class RigModels
{
public:
    explicit RigModels (RigAudio& audioToServe) : audio (audioToServe) {}

    // The device

    /** Switches to the captures of another device. Models of the previous device are kept for as long as they are
        audible. Entries with the same file name share a model. */
    void select (const wrenamp::device::PackEntry& entry, Loader newLoader);

    /** Removes the device. The audio thread fades it out. */
    void clear();

    int size() const { return static_cast<int> (models.size()); }
    int modelOf (int file) const { return file < 0 ? 0 : fileModels[static_cast<size_t> (file)]; }
    const std::string& getName (int model) const { return at (model).name; }

    /** Returns whether the capture is missing or damaged, which is known only after an attempt to load it. */
    bool isBroken (int model) const { return at (model).broken; }
    bool isAnyBroken() const { return std::any_of (models.begin(), models.end(), std::mem_fn (&Model::broken)); }

    // Latency

    const Alignment& getAlignment() const { return alignment; }

    /** Adds measured matches to the alignment. They replace existing ones. */
    void addCleanMatches (const std::map<std::string, CleanMatch>& matches);

    /** Returns the delay, in samples, that aligns the model with the one of the highest latency. */
    int delayOf (int model) const;

    /** Returns the latency of the playing models in samples. Thread-safe, without the lock. */
    int latencySamples() const noexcept { return latency.load (std::memory_order_relaxed); }

    // Loading

    /** Sets the models to be kept loaded, most urgent first. */
    void keepReady (const std::vector<SideModel>& wanted);

    /** Returns the next model to load. There is only one load at a time: returns nothing until the result of the last
        one has been passed to `install`. */
    [[nodiscard]] std::optional<LoadJob> nextLoad();

    /** Takes the result of a load. Returns whether it contains a playable model for the present device. */
    bool install (Loaded loaded);

    // Playing

    /** Call only while audio is stopped, after RigAudio::prepare(). Loaded models are kept. */
    void prepare (double newSampleRate, int newBlockSize, int numChannels);

    /** Call regularly: gives the audio thread the model that it has requested, once that has been loaded. */
    void answerRequest();

    /** Returns the model that was passed to the side last, 0 for none. */
    int getLoadedModel (int side) const { return loadedModels[static_cast<size_t> (side)]; }

private:
    struct Model
    {
        std::string name;
        nam::NamStage::Bytes bytes;
        bool broken = false;
    };

    enum class SlotState
    {
        Idle,
        Loading,
        Ready,
        Failed
    };

    /** A model that a side may need, with the stage that plays it. */
    struct Slot
    {
        SideModel key;
        bool wanted = false;
        bool used = false; // has been passed to the audio thread
        SlotState state = SlotState::Idle;
        std::unique_ptr<nam::NamStage> stage {};
    };

    bool isKnown (int model) const { return model >= firstModel && model < firstModel + size(); }
    const Model& at (int model) const { return models[static_cast<size_t> (model - firstModel)]; }
    void forgetModels();
    Slot* findSlot (SideModel key);
    Slot& slotFor (SideModel key);
    void pruneSlots();
    SideControl::Request checkRequest();
    Slot* takeFromOtherSide (SideControl::Request request);
    void passToAudio (Slot& slot);
    void publishTable();
    InstalledModel describe (SideModel key, const nam::NamStage& stage) const;
    void updateLatency();

    RigAudio& audio;

    // Settings for which the stages are prepared
    double sampleRate = 48000.0;
    int blockSize = 512;
    int channelCount = 2;

    std::vector<Model> models;
    int firstModel = 1;          // the numbers continue from device to device, so that they are unique
    std::vector<int> fileModels; // for each capture file
    Loader loader;
    int generation = 0; // changes with each device, so that late results for an earlier one can be dropped
    bool loading = false;

    std::vector<Slot> slots;
    std::array<int, 2> loadedModels {};
    RetiredObjects<nam::NamStage> oldStages { audio };

    Alignment alignment;
    CarriedOffset carriedOffset;
    std::unique_ptr<const ModelTable> table;
    RetiredObjects<const ModelTable> oldTables { audio };
    std::atomic<int> latency { 0 };
};

} // namespace mossgate::rigplayer
