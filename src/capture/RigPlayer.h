#pragma once

#include "capture/Alignment.h"
#include "capture/CaptureLoad.h"
#include "capture/DialPlan.h"
#include "capture/RigAudio.h"
#include "capture/RigModels.h"
#include "capture/RigStatus.h"
#include "capture/RigTone.h"
#include "capture/ToneControls.h"
#include "capture/ToneData.h"
#include "dsp/Smoothing.h"
#include "library/DeviceLibrary.h"

#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

namespace mossgate::rigplayer
{

/** The amplifier stage: plays the captures of one device and follows its controls.

    The two captures next to the position of the device's dial sound on two sides, mixed by that position, between the
    device's own filters and tone controls. Captures are loaded ahead by the owner, who asks for the next load, prepares
    it on a worker thread and hands the model back. Without a device the sound passes unchanged.

    The message-thread half may be called from any thread but the audio thread: what changes or works something out
    takes the lock itself. What is merely handed out can change whenever the caller does not hold it.
*/
class RigPlayer
{
public:
    using Device = wrenamp::device::DeviceLibrary::Device;

    using Loader = rigplayer::Loader;
    using LoadJob = rigplayer::LoadJob;
    using Loaded = rigplayer::Loaded;

    // Message thread: the device

    /** Take it to make several calls as one. */
    std::recursive_mutex& getLock() const { return lock; }

    /** Takes a device over and sets its controls to their defaults. One without captures is the same as none. */
    void select (const Device& device, Loader loader);
    void clear();

    bool isActive() const; // a device with captures is here
    const Device& getDevice() const { return device; }
    std::vector<ToneControl> selectedControls() const;

    /** What the capture that plays says of the option groups. */
    const std::map<std::string, std::string>& getChoices() const { return choices; }

    // Message thread: its controls

    /** Sets a dial, selector, tone control or blend from a number in the steps of that control. False when there is no
        such control or nothing fits.
    */
    bool applyEntry (const std::string& name, double value);

    /** The same from the text of a value. */
    bool applyEntryValues (const std::string& name, const std::string& value);

    /** Plays the capture that suits the player's selectors best, see `chooseOptions`. False when nothing was captured
        with the option of the one that was turned; the capture stays then.
    */
    bool applySelectors (const Choices& wanted, const std::string& turned = {});

    /** Sets every tone control to its default, else to its reference. */
    void applyDefaults();

    /** Where between two captured steps the sides change over (0 to 1), and over how much of the way (0 is a switch).
     */
    void setCrossfade (double switchPoint, double width);

    /** Plays the nearer captured step alone instead of mixing two: for captures that cancel each other. */
    void setStepped (bool shouldStep);

    const std::string& getDialName() const { return dial.name; } // empty when the device has no dial
    int getDialSteps() const { return dial.steps; }              // its largest position

    /** The positions of the dial that were captured with the present options, ascending. A capture may be broken; then
        its neighbours play there. */
    std::vector<double> getCapturedSteps() const;

    /** The capture file that a side is to play, as an index into the device's files; -1 when none. */
    int getPlayingFile (int side) const { return sidesOf (plan).files[static_cast<size_t> (side)]; }

    /** The same for the file whose model the side has; -1 when neither side is to play that any more. */
    int getLoadedFile (int side) const;

    /** A capture that turned out to be missing or broken and would play where the dial stands; empty when there is
     * none.
     */
    std::string getBrokenName() const;

    /** The side's model, for what it says of itself; null when it has none. */
    const nam::NamStage* getStage (int side) const
    {
        return audio.stages[static_cast<size_t> (side)].load (std::memory_order_relaxed);
    }

    /** What the tone controls do to the sound, for display. */
    const ToneData& getToneData() const { return tone.getData(); }

    // Message thread: loading

    /** The next capture to load. One load is under way at a time, until its result has been given to `install`. */
    [[nodiscard]] std::optional<LoadJob> nextLoad();

    /** Takes the result of a load. True when it brought a model for the device that is here now. */
    bool install (Loaded loaded);

    /** Regular housekeeping: frees what the audio thread has left behind, plays loaded captures that it asks for, and
        passes on responses that had to wait.
    */
    void activatePending();

    /** How the captures of the device lie in time against each other. */
    const Alignment& getAlignment() const { return models.getAlignment(); }

    /** Adds what was measured to the alignment; a new value replaces an old one. */
    void addCleanMatches (const std::map<std::string, CleanMatch>& matches);

    // Settings, from any thread

    /** The sound fades to silence while this is set, device or not. */
    std::atomic<bool> muted { false };

    /** Whether the input levels that the captures were made with are made up for. */
    std::atomic<bool> levelCompensation { false };

    /** How much of the clean signal (0 to 1) is mixed in below the crossover; from 20000 Hz on over the whole band. */
    void setCleanBlend (float dryShare, float crossoverHz) { audio.cleanBlend.set (dryShare, crossoverHz); }

    // Audio

    /** Call only while `process` is not running. Loaded captures stay. Other than one or two channels pass unchanged.
     */
    void prepare (double sampleRate, int maxBlockSize, int numChannels);

    /** Plays in place, on at most the prepared channels, and follows the message thread at this pace. While the sound
       is to stay, the next capture hears it times `nextInputGain`. */
    void process (float* const* channels,
                  int numChannels,
                  int numSamples,
                  wrenamp::dsp::Pace pace = wrenamp::dsp::Pace::glide,
                  float nextInputGain = 1.0f) noexcept;

    /** The delay that the captures bring at this rate, in samples. Any thread. */
    int latencySamples() const noexcept { return models.latencySamples(); }

    /** How much of the sound the second side has, 0 to 1. Any thread. */
    float getMix() const noexcept { return audio.status.mix.load (std::memory_order_relaxed); }

    /** Whether a device that was taken away still fades out. Any thread. */
    bool isLeaving() const noexcept { return audio.sides.isResetPending(); }
    /** Another number whenever a device takes the place of the last one. Any thread. */
    int getDeviceNumber() const noexcept { return audio.sides.getDevice(); }

    /** Whether the capture that the controls ask for could be heard at once. Audio thread. */
    bool isReadyForWanted() const noexcept { return audio.sides.isReadyForWanted(); }

    /** Whether anything of the captures is heard. Any thread. */
    bool isAudible() const noexcept { return audio.status.audible.load (std::memory_order_relaxed); }

    /** What the stage is doing at the moment. Any thread. */
    const RigStatus& getStatus() const noexcept { return audio.status; }

private:
    void forgetControls();
    void findDial();
    const wrenamp::device::PackControl* findSelector (const std::string& name) const;

    void recomputeLevelsAndDelays();
    void applyStepped();
    void loadAhead();
    void updateLevels();

    mutable std::recursive_mutex lock;
    Device device; // of kind Other when there is none
    RigAudio audio;
    RigModels models { audio };
    RigTone tone { audio, device };
    bool prepared = false;

    Choices choices;
    Dial dial;
    DialSettings dialSettings;
    bool stepped = false;

    // What they come to
    DialPlan plan;
    int steppedFile = -1;
    std::optional<std::pair<std::vector<DialPlan::Candidate>, Choices>> loadedFor;
};

} // namespace mossgate::rigplayer
