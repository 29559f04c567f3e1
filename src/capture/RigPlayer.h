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

/** The amplifier stage: plays the captures of one device and applies the settings of its controls.

    A device may have been captured at several steps of its gain knob, the dial. The stage has two sides that play one
    capture each, and crossfades between the captures just below and just above the dial's position. The device's own
    filters and tone controls run before and after the captures. Without a device the signal passes unchanged.

    The owner loads the captures in advance: it takes a job from `nextLoad`, runs it on a worker thread with
    prepareCaptureModel() and passes the result to `install`.

    Functions of the message thread may also be called from any other thread except the audio thread. Those that change
    or compute something take the lock themselves. Returned references are safe to use only while the caller holds the
    lock. */
class RigPlayer
{
public:
    using Device = wrenamp::device::DeviceLibrary::Device;

    using Loader = rigplayer::Loader;
    using LoadJob = rigplayer::LoadJob;
    using Loaded = rigplayer::Loaded;

    // Message thread: the device

    /** Hold this lock to make several calls as one atomic operation. */
    std::recursive_mutex& getLock() const { return lock; }

    /** Switches to another device and sets its controls to their defaults. A device without captures counts as none. */
    void select (const Device& device, Loader loader);
    void clear();

    bool isActive() const; // whether there is a device with captures
    const Device& getDevice() const { return device; }
    std::vector<ToneControl> selectedControls() const;

    /** Returns the settings at which the playing capture was made, by control name. */
    const std::map<std::string, std::string>& getChoices() const { return choices; }

    // Message thread: its controls

    /** Sets the dial, a selector, a tone control or the blend to a step number. Returns false when there is no such
        control or no fitting value. */
    bool applyEntry (const std::string& name, double value);

    /** Sets the same controls to the text of a value. */
    bool applyEntryValues (const std::string& name, const std::string& value);

    /** Plays the capture that fits the selectors best, see chooseOptions(). Returns false and changes nothing when no
        capture was made with the new option of the selector `turned`. */
    bool applySelectors (const Choices& wanted, const std::string& turned = {});

    /** Sets every tone control to its default, or to its reference if it has no default. */
    void applyDefaults();

    /** Sets the crossfade between two captured steps: the point at which both have the same weight (0 to 1) and the
        part of the interval that is crossfaded (0 switches without a crossfade). */
    void setCrossfade (double switchPoint, double width);

    /** Plays only the nearest captured step instead of a mix of two, for captures that cancel each other. */
    void setStepped (bool shouldStep);

    const std::string& getDialName() const { return dial.name; } // empty when the device has no dial
    int getDialSteps() const { return dial.steps; }              // its largest position

    /** Returns the positions of the dial that were captured with the present options, in ascending order. This includes
        captures that cannot be loaded, which are replaced by their neighbours. */
    std::vector<double> getCapturedSteps() const;

    /** Returns the capture file that a side should play, as an index into the device's files; -1 for none. */
    int getPlayingFile (int side) const { return sidesOf (plan).files[static_cast<size_t> (side)]; }

    /** Returns the capture file from which the side's present model was built; -1 when the controls no longer select
        this file. */
    int getLoadedFile (int side) const;

    /** Returns the name of a missing or damaged capture that should play at the dial's position; empty when there is
        none. */
    std::string getBrokenName() const;

    /** Returns the stage of a side, to read the properties of its model; nullptr when the side has none. */
    const nam::NamStage* getStage (int side) const
    {
        return audio.stages[static_cast<size_t> (side)].load (std::memory_order_relaxed);
    }

    const ToneData& getToneData() const { return tone.getData(); }

    // Message thread: loading

    /** Returns the next capture to load. There is only one load at a time: returns nothing until the result of the last
        one has been passed to `install`. */
    [[nodiscard]] std::optional<LoadJob> nextLoad();

    /** Takes the result of a load. Returns whether it contains a playable model for the present device. */
    bool install (Loaded loaded);

    /** Call regularly. Frees models that the audio thread no longer uses, gives it the capture that it has requested,
        and applies tone responses that had to wait. */
    void activatePending();

    const Alignment& getAlignment() const { return models.getAlignment(); }

    /** Adds measured matches to the alignment. They replace existing ones. */
    void addCleanMatches (const std::map<std::string, CleanMatch>& matches);

    // Settings, from any thread

    /** Fades the output to silence while set, also without a device. */
    std::atomic<bool> muted { false };

    /** Applies each capture's own input level, `RigFile::input_db`. */
    std::atomic<bool> levelCompensation { false };

    /** Sets the weight of the clean signal (0 to 1), which is mixed in below the crossover frequency, or over the whole
        band from 20000 Hz on. */
    void setCleanBlend (float cleanWeight, float crossoverHz) { audio.cleanBlend.set (cleanWeight, crossoverHz); }

    // Audio

    /** Call only while `process` is not running. Loaded captures are kept. Only one or two channels are supported; any
        other number passes unchanged. */
    void prepare (double sampleRate, int maxBlockSize, int numChannels);

    /** Processes in place, with at most the prepared number of channels. `pace` says how changes of the controls are
        applied. With Pace::stay, the next capture warms up meanwhile, with its input multiplied by `nextInputGain`. */
    void process (float* const* channels,
                  int numChannels,
                  int numSamples,
                  wrenamp::dsp::Pace pace = wrenamp::dsp::Pace::glide,
                  float nextInputGain = 1.0f) noexcept;

    /** Returns the latency of the captures at the present sample rate, in samples. Thread-safe. */
    int latencySamples() const noexcept { return models.latencySamples(); }

    /** Returns the weight of side 1 in the mix, 0 to 1. Thread-safe. */
    float getMix() const noexcept { return audio.status.mix.load (std::memory_order_relaxed); }

    /** Returns whether a removed device is still fading out. Thread-safe. */
    bool isFadingOutDevice() const noexcept { return audio.sides.isResetPending(); }
    /** Returns a number that changes whenever one device replaces another. Thread-safe. */
    int getDeviceNumber() const noexcept { return audio.sides.getFirstModel(); }

    /** Returns whether the capture that the controls select has warmed up, or can never play. Audio thread. */
    bool isNextCaptureReady() const noexcept { return audio.sides.isNextCaptureReady(); }

    /** Returns false while the output is faded out completely. Thread-safe. */
    bool isAudible() const noexcept { return audio.status.audible.load (std::memory_order_relaxed); }

    /** Thread-safe. */
    const RigStatus& getStatus() const noexcept { return audio.status; }

private:
    void forgetControls();
    void findDial();
    const wrenamp::device::PackControl* findSelector (const std::string& name) const;

    void recomputeLevelsAndDelays();
    void applyStepped();
    void updatePreloads();
    void updateGains();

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

    // Derived from the settings above
    DialPlan plan;
    int steppedFile = -1; // the file that plays alone, see setStepped
    std::optional<std::pair<std::vector<DialPlan::Candidate>, Choices>> preloadedFor; // see updatePreloads
};

} // namespace mossgate::rigplayer
