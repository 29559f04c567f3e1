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

/** A model on one of the two sides that sound together. */
struct SideModel
{
    int model = 0;
    int side = 0;

    bool operator== (const SideModel&) const = default;
};

/** The captures of the playing device as models: loads ahead what may soon be wanted, lines the models up in time and
    puts in place what the audio thread asks for. Models count from 1; 0 is none.

    A part of the rig player, whose lock its callers hold.
*/
class RigModels
{
public:
    explicit RigModels (RigAudio& audioToServe) : audio (audioToServe) {}

    // The device

    /** Takes the captures of a device over. Those of the last one stay for as long as they are heard. Files that name
        the same capture share a model. */
    void select (const wrenamp::device::PackEntry& entry, Loader newLoader);

    /** The audio thread fades out what it plays and forgets it. */
    void clear();

    int size() const { return static_cast<int> (models.size()); }
    int modelOf (int file) const { return file < 0 ? 0 : fileModels[static_cast<size_t> (file)]; }
    const std::string& getName (int model) const { return at (model).name; }

    /** Whether the capture turned out to be missing or damaged. */
    bool isBroken (int model) const { return at (model).broken; }
    bool isAnyBroken() const { return std::any_of (models.begin(), models.end(), std::mem_fn (&Model::broken)); }

    // Time

    const Alignment& getAlignment() const { return alignment; }

    /** Adds what was measured to the alignment; a new value replaces an old one. */
    void addCleanMatches (const std::map<std::string, CleanMatch>& matches);

    /** How long a model waits for the latest one of its device, in samples. */
    int delayOf (int model) const;

    /** The delay that the loaded models bring, in samples. Any thread, without the lock. */
    int latencySamples() const noexcept { return latency.load (std::memory_order_relaxed); }

    // Loading

    /** The models to be kept ready, those that are needed first in front. */
    void keepReady (const std::vector<SideModel>& wanted);

    /** The next model to load. One load is under way at a time, until its result has been given to `install`. */
    [[nodiscard]] std::optional<LoadJob> nextLoad();

    /** Takes the result of a load. True when it brought a model for the device that is here now. */
    bool install (Loaded loaded);

    // Playing

    /** Call while no audio runs, once the audio half is prepared. Loaded models stay. */
    void prepare (double newSampleRate, int newBlockSize, int numChannels);

    /** Gives the audio thread the model that it asks for, once that has been loaded. Call regularly. */
    void followRequest();

    /** The model that a side was given last, 0 for none. */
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
        bool used = false; // by the audio thread, at some time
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
    void adopt (Slot& slot);
    void publishTable();
    InstalledModel describe (SideModel key, const nam::NamStage& stage) const;
    void updateLatency();

    RigAudio& audio;

    // What the stages are prepared for
    double sampleRate = 48000.0;
    int blockSize = 512;
    int channelCount = 2;

    std::vector<Model> models;
    int firstModel = 1;          // the number of the first one: no two devices share any, for as long as that can be
    std::vector<int> fileModels; // for each capture file
    Loader loader;
    int generation = 0; // loads for another one are out of date
    bool loading = false;

    std::vector<Slot> slots;
    std::array<int, 2> loadedModels {};
    LeftBehind<nam::NamStage> oldStages { audio };

    Alignment alignment;
    CarriedOffset carriedOffset;
    std::unique_ptr<const ModelTable> table;
    LeftBehind<const ModelTable> oldTables { audio };
    std::atomic<int> latency { 0 };
};

} // namespace mossgate::rigplayer
