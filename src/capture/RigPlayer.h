#pragma once

#include "capture/Alignment.h"
#include "capture/DialPlan.h"
#include "capture/ModelTable.h"
#include "capture/NamStage.h"
#include "capture/RigStatus.h"
#include "capture/ToneControls.h"
#include "capture/ToneData.h"
#include "library/DeviceLibrary.h"

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

class RigAudio;

/** The amplifier stage: plays the captures of one device and follows its controls.

    The two captures next to the position of the device's dial sound on two sides, mixed by that position, between the
    device's own filters and tone controls. Captures are loaded ahead by the owner, who asks for the next load, prepares
    it on a worker thread and hands the model back. Without a device the sound passes unchanged.

    The message-thread half may be called from any thread but the audio thread: every call takes the same lock. What
   comes back by reference is valid for as long as the caller holds it too.
*/
class RigPlayer
{
public:
    using Device = wrenamp::device::DeviceLibrary::Device;
    using Bytes = nam::NamStage::Bytes;

    /** Fetches the bytes of a capture file by its name in the pack; empty when there is none. Runs on the worker. */
    using Loader = std::function<std::vector<std::byte> (const std::string& fileName)>;

    /** A capture that the player wants. The worker needs nothing else. */
    struct LoadJob
    {
        int side = 0;
        int model = 0; // counted from 1
        std::string name;
        Bytes bytes;   // null until they have been fetched once
        Loader loader; // fetches them
        double sampleRate = 48000.0;
        int blockSize = 512;
        int numChannels = 2;
        int generation = 0;
    };

    /** What came of it. */
    struct Loaded
    {
        LoadJob job;                        // with the bytes, when there are any
        nam::NamStage::PreparedModel model; // null when the capture cannot be played
    };

    RigPlayer();
    ~RigPlayer();

    // --- Message thread: the device -------------------------------------------------------------------------------

    /** What every call of this half holds. Take it to make several calls as one. */
    std::recursive_mutex& getLock() const { return lock; }

    /** Takes a device over and sets its controls to their defaults. One without captures is the same as none. */
    void select (const Device& device, Loader loader);
    void clear();

    bool isActive() const; // a device with captures is here
    const Device& getDevice() const { return device; }
    std::vector<ToneControl> selectedControls() const;

    /** The option groups and what each of them is set to. */
    const std::map<std::string, std::string>& getChoices() const { return choices; }

    // --- Message thread: its controls -----------------------------------------------------------------------------

    /** Sets a dial, selector, tone control or blend from a number in the steps of that control. False when there is no
        such control or nothing fits.
    */
    bool applyEntry (const std::string& name, double value);

    /** The same from the text of a value. */
    bool applyEntryValues (const std::string& name, const std::string& value);

    /** Sets every tone control to its default, else to its reference. */
    void applyDefaults();

    /** Where between two captured steps the sides change over (0 to 1), and over how much of the way (0 is a switch).
     */
    void setCrossfade (double switchPoint, double width);

    /** Plays the nearer captured step alone instead of mixing two. */
    void setStepped (bool shouldStep);

    const std::string& getDialName() const { return dial.name; } // empty when the device has no dial
    int getDialSteps() const { return dial.steps; }              // its largest position

    /** The positions of the dial that were captured with the present options, ascending. A capture may be broken; then
        its neighbours play there. */
    std::vector<double> getCapturedSteps() const;

    /** The capture file that a side is to play, as an index into the device's files; -1 when none. */
    int getPlayingFile (int side) const { return sideFiles[static_cast<size_t> (side)]; }

    /** The file of the model that a side was given last; empty when none. */
    std::string getLoadedName (int side) const;

    /** A capture that turned out to be missing or broken and would play where the dial stands; empty when there is
     * none.
     */
    std::string getBrokenName() const;

    /** The side's model, for what it says of itself; null when it has none. */
    const nam::NamStage* getStage (int side) const;

    /** What the tone controls do to the sound, for display. */
    const ToneData& getToneData() const { return toneData; }

    // --- Message thread: loading ----------------------------------------------------------------------------------

    /** The next capture to load. One load is under way at a time, until its result has been given to `install`. */
    [[nodiscard]] std::optional<LoadJob> nextLoad();

    /** Takes the result of a load. True when it brought a model for the device that is here now. */
    bool install (Loaded loaded);

    /** Regular housekeeping: frees what the audio thread has left behind, plays loaded captures that it asks for, and
        passes on responses that had to wait.
    */
    void activatePending();

    /** How the captures of the device lie in time against each other. */
    const Alignment& getAlignment() const { return alignment; }

    /** Adds what was measured to the alignment; a new value replaces an old one. */
    void addCleanMatches (const std::map<std::string, CleanMatch>& matches);

    // --- Settings, from any thread --------------------------------------------------------------------------------

    /** The sound fades to silence while this is set, device or not. */
    std::atomic<bool> muted { false };

    /** Whether the input levels that the captures were made with are made up for. */
    std::atomic<bool> levelCompensation { false };

    /** How much of the clean signal (0 to 1) is mixed in below the crossover; from 20000 Hz on over the whole band. */
    void setCleanBlend (float dryShare, float crossoverHz);

    // --- Audio ----------------------------------------------------------------------------------------------------

    /** Call only while `process` is not running. Loaded captures stay. Other than one or two channels pass unchanged.
     */
    void prepare (double sampleRate, int maxBlockSize, int numChannels);

    /** Plays in place, on at most the prepared channels. */
    void process (float* const* channels, int numChannels, int numSamples) noexcept;

    /** The delay that the captures bring at this rate, in samples. Any thread. */
    int latencySamples() const noexcept;

    /** How much of the sound the second side has, 0 to 1. Any thread. */
    float getMix() const noexcept;

    /** Whether anything of the captures is heard. Any thread. */
    bool isAudible() const noexcept;

    /** What the stage is doing at the moment. Any thread. */
    const RigStatus& getStatus() const noexcept;

private:
    enum class SlotState
    {
        Idle,
        Loading,
        Ready,
        Failed
    };

    struct SlotKey
    {
        int model;
        int side;

        bool operator== (const SlotKey&) const = default;
    };

    /** A model that a side may need, with the stage that plays it. */
    struct Slot
    {
        SlotKey key;
        bool wanted = false;
        bool used = false; // by the audio thread, at some time
        SlotState state = SlotState::Idle;
        std::unique_ptr<nam::NamStage> stage {};
    };

    struct Model
    {
        std::string name;
        Bytes bytes;
        bool broken = false; // or missing
    };

    /** What waits until the audio thread has moved on. */
    template <typename Type>
    struct Retired
    {
        std::unique_ptr<Type> object;
        std::uint64_t epoch;
    };

    struct Dial
    {
        std::string name;
        int steps = 0;
        double position = 0.0;
    };

    // The device
    void forgetDevice();
    void findDial();
    void recomputeLevelsAndDelays();
    DialPlan planFor (const Choices& options) const;
    void applyStepped (DialPlan& plan);
    void updateLevels (double excessDb);
    bool chooseFile (const std::string& group, const std::string& value);

    // Its tone, on the way into the captures (0) and out of them (1)
    void publishTone();
    void rebuildBands (int side);
    void renderBands (int side);
    void rebuildCurveFilter();
    void toneChanged (const ToneControl& control);
    std::string toneValue (const ToneControl& control) const;

    // Its models
    int modelOf (int file) const; // 0 when there is none
    int delayOfModel (int model) const;
    std::int64_t warmUpOf (const nam::NamStage& stage) const;
    void rebuildModelTable();
    void planSlots();
    std::vector<SlotKey> wantedSlots (const Choices& options) const;
    void pruneSlots();
    void releaseStage (Slot& slot);
    Slot* findSlot (SlotKey key);
    void followRequest();
    void adopt (Slot& slot);
    void updateLatency();
    void collectGarbage();

    mutable std::recursive_mutex lock;
    std::unique_ptr<RigAudio> audio;
    std::atomic<int> latency { 0 };

    // Host settings
    double sampleRate = 48000.0;
    int blockSize = 512;
    int channelCount = 2;
    bool prepared = false;

    // The device and its controls
    Device device; // of kind Other when there is none
    Loader loader;
    Dial dial;
    Choices choices;
    std::map<std::string, std::string> toneValues;
    std::string blendValue;
    ToneData toneData;

    // The dial
    DialSettings dialSettings;
    DialPlan plan;
    bool stepped = false;
    int steppedFile = -1;
    std::array<int, 2> sideFiles { -1, -1 };

    // Models
    std::vector<Model> models;
    std::vector<int> fileModels; // for each capture file, counted from 1
    std::array<int, 2> loadedModels {};
    std::vector<Slot> slots;
    std::optional<std::pair<std::vector<DialPlan::Candidate>, Choices>> slotsPlannedFor;
    int generation = 0; // loads for another one are out of date
    bool loading = false;

    Alignment alignment;
    CarriedOffset carriedOffset;
    std::unique_ptr<const ModelTable> modelTable;

    std::vector<Retired<nam::NamStage>> retiredStages;
    std::vector<Retired<const ModelTable>> retiredTables;
};

} // namespace mossgate::rigplayer
