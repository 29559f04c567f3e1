#include "capture/RigPlayer.h"

#include "capture/RigAudio.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace mossgate::rigplayer
{

using wrenamp::core::currentOptionName;
using wrenamp::device::ControlRole;

namespace
{

Alignment alignmentOf (const std::vector<wrenamp::device::RigFile>& files)
{
    Alignment alignment;
    alignment.referenceModel = files.front().file;
    alignment.referenceRate = 48000.0;

    for (const auto& file : files)
    {
        if (file.lag_samples)
            alignment.relativeLatency.emplace (file.file, *file.lag_samples);
        if (file.input_lag_samples)
            alignment.absoluteLatency.emplace (file.file, *file.input_lag_samples);
        if (file.polarity)
            alignment.inverted.emplace (file.file, *file.polarity < 0);
        if (const auto& match = file.clean_match)
        {
            CleanMatch recorded { match->lag_samples, match->polarity < 0, {}, alignment.referenceRate };
            std::copy_n (match->allpass_hz.begin(),
                         std::min (match->allpass_hz.size(), recorded.allpassHz.size()),
                         recorded.allpassHz.begin());
            alignment.cleanMatches.emplace (file.file, recorded);
        }
    }

    alignment.timeMode = alignment.relativeLatency.empty();
    return alignment;
}

/** What a tone control or a blend starts with. */
template <typename Control>
const std::string& startValueOf (const Control& control)
{
    return control.default_value.empty() ? control.reference : control.default_value;
}

} // namespace

RigPlayer::RigPlayer() : audio (std::make_unique<RigAudio>()) {}

RigPlayer::~RigPlayer() = default;

// --- The device

void RigPlayer::select (const Device& newDevice, Loader newLoader)
{
    const std::lock_guard hold (lock);

    if (newDevice.kind != wrenamp::device::DeviceKind::Nam || newDevice.entry.files.empty())
    {
        clear();
        return;
    }

    // At once, so that the clean signal stays out while one device follows another.
    audio->hasDevice.store (true, std::memory_order_relaxed);
    forgetDevice();

    device = newDevice;
    loader = std::move (newLoader);

    constexpr size_t mostModels = std::numeric_limits<std::uint16_t>::max(); // that the audio thread can tell apart
    for (const auto& file : device.entry.files)
    {
        auto model =
            std::find_if (models.begin(), models.end(), [&file] (const Model& m) { return m.name == file.file; });
        if (model == models.end() && models.size() == mostModels)
        {
            fileModels.push_back (0);
            continue;
        }
        if (model == models.end())
            model = models.insert (models.end(), { file.file, nullptr, false });
        fileModels.push_back (static_cast<int> (model - models.begin()) + 1);
    }

    for (const auto& group : device.entry.controls)
        choices[group.name] = currentOptionName (group);
    findDial();

    // The defaults may be a combination that nobody has captured.
    const auto suitsNothing = [this]
    {
        auto start = planFor (choices);
        start.moveTo (dial.position, dialSettings);
        return start.files[0] < 0;
    };
    for (const auto& group : device.entry.controls)
        if (group.name != dial.name && suitsNothing())
            chooseFile (group.name, choices[group.name]);
    if (suitsNothing())
        choices = device.entry.files.front().settings;

    for (const auto& control : device.tone)
        toneValues[control.name] = startValueOf (control);
    if (! device.blend.empty())
        blendValue = startValueOf (device.blend.front());

    alignment = alignmentOf (device.entry.files);
    carriedOffset.accept (device.entry.name, alignment);
    rebuildModelTable();
    publishTone();
    recomputeLevelsAndDelays();
}

void RigPlayer::clear()
{
    const std::lock_guard hold (lock);
    forgetDevice();
    rebuildModelTable();
    publishTone();
    updateLevels (0.0);
    audio->hasDevice.store (false, std::memory_order_relaxed);
}

void RigPlayer::forgetDevice()
{
    // First of all, because the audio thread fades out when it sees this, with all that it has at that moment.
    audio->sides.reset();
    for (auto& stage : audio->stages)
        stage.exchange (nullptr, std::memory_order_seq_cst);
    for (auto& slot : slots)
        releaseStage (slot);
    slots.clear();
    slotsPlannedFor.reset();
    audio->sides.want ({});
    for (int side = 0; side < 2; ++side)
        audio->sides.wantDelay (side, 0, 0);

    ++generation;
    device = {};
    loader = nullptr;
    dial = {};
    choices.clear();
    toneValues.clear();
    blendValue.clear();
    plan = {};
    steppedFile = -1;
    sideFiles = { -1, -1 };
    models.clear();
    fileModels.clear();
    loadedModels = {};
    alignment = {};
    updateLatency();
}

bool RigPlayer::isActive() const
{
    const std::lock_guard hold (lock);
    return ! models.empty();
}

std::vector<ToneControl> RigPlayer::selectedControls() const
{
    const std::lock_guard hold (lock);
    return wrenamp::device::selectedControls (device);
}

// --- Its controls

void RigPlayer::findDial()
{
    const auto isDial = [] (const wrenamp::device::PackControl& group)
    {
        return group.role == ControlRole::Gain && group.sweep > 0
               && std::all_of (group.values.begin(),
                               group.values.end(),
                               [] (const std::string& value) { return stepNumber (value) >= 0; });
    };

    const auto& groups = device.entry.controls;
    const auto found = std::find_if (groups.begin(), groups.end(), isDial);
    if (found != groups.end())
        dial = { found->name, found->sweep, static_cast<double> (std::max (stepNumber (choices[found->name]), 0)) };
}

bool RigPlayer::applyEntry (const std::string& name, double value)
{
    const std::lock_guard hold (lock);
    if (! isActive() || ! std::isfinite (value))
        return false;

    if (! dial.name.empty() && name == dial.name)
    {
        dial.position = std::clamp (value, 0.0, static_cast<double> (dial.steps));
        recomputeLevelsAndDelays();
        return true;
    }

    for (const auto& group : device.entry.controls)
    {
        if (group.name != name)
            continue;

        const std::string* nearest = nullptr;
        for (const auto& option : group.values)
            if (stepNumber (option) >= 0
                && (nearest == nullptr
                    || std::abs (stepNumber (option) - value) < std::abs (stepNumber (*nearest) - value)))
                nearest = &option;
        return nearest != nullptr && applyEntryValues (name, std::string (*nearest));
    }

    const auto stepText = [value] (int sweep)
    { return std::to_string (std::lround (std::clamp (value, 0.0, 1.0 * sweep))); };
    for (const auto& control : device.tone)
        if (control.name == name && control.sweep > 0)
            return applyEntryValues (name, stepText (control.sweep));
    if (! device.blend.empty() && device.blend.front().name == name && device.blend.front().sweep > 0)
        return applyEntryValues (name, stepText (device.blend.front().sweep));
    return false;
}

bool RigPlayer::applyEntryValues (const std::string& name, const std::string& value)
{
    const std::lock_guard hold (lock);
    if (! isActive())
        return false;

    for (const auto& group : device.entry.controls)
    {
        if (group.name != name)
            continue;
        if (name == dial.name)
            return stepNumber (value) >= 0 && applyEntry (name, stepNumber (value));
        if (! chooseFile (name, value))
            return false;
        recomputeLevelsAndDelays();
        return true;
    }

    for (const auto& control : device.tone)
    {
        if (control.name != name)
            continue;

        const auto isCalled = [&value] (const auto& position) { return position.value == value; };
        if (control.sweep < 1 && ! control.positions.empty()
            && std::none_of (control.positions.begin(), control.positions.end(), isCalled))
            return false;
        toneValues[name] = value;
        toneChanged (control);
        return true;
    }

    if (! device.blend.empty() && device.blend.front().name == name)
    {
        blendValue = value;
        rebuildCurveFilter();
        return true;
    }
    return false;
}

void RigPlayer::applyDefaults()
{
    const std::lock_guard hold (lock);
    for (const auto& control : device.tone)
        applyEntryValues (control.name, startValueOf (control));
}

/** Finds the capture for a new value of one group. The other options change with it where nothing else was captured. */
bool RigPlayer::chooseFile (const std::string& group, const std::string& value)
{
    auto wanted = choices;
    wanted[group] = value;

    const Choices* best = nullptr;
    std::pair<int, int> bestScore;
    for (const auto& file : device.entry.files)
    {
        if (file.settings == wanted)
        {
            choices = wanted;
            return true;
        }
        if (settingOf (file.settings, group) != value)
            continue;

        std::pair score { 0, 0 };
        for (const auto& other : device.entry.controls)
        {
            if (other.name == group)
                continue;
            const auto setting = settingOf (file.settings, other.name);
            const auto isDefault = setting == currentOptionName (other);
            score.first += setting == settingOf (choices, other.name) ? 4 : isDefault ? 1 : 0;
            score.second += isDefault ? 1 : 0;
        }
        if (best == nullptr || score > bestScore)
        {
            best = &file.settings;
            bestScore = score;
        }
    }

    if (best == nullptr)
        return false;
    choices = *best;
    return true;
}

void RigPlayer::setCrossfade (double switchPoint, double width)
{
    const std::lock_guard hold (lock);
    dialSettings.switchPoint = switchPoint;
    dialSettings.crossfadeWidth = width;
    recomputeLevelsAndDelays();
}

void RigPlayer::setStepped (bool shouldStep)
{
    const std::lock_guard hold (lock);
    stepped = shouldStep;
    recomputeLevelsAndDelays();
}

std::vector<double> RigPlayer::getCapturedSteps() const
{
    const std::lock_guard hold (lock);
    return plan.capturedSteps;
}

// --- What the audio thread is to play

void RigPlayer::recomputeLevelsAndDelays()
{
    if (! isActive())
        return;

    plan = planFor (choices);
    plan.moveTo (dial.position, dialSettings);
    if (stepped)
        applyStepped (plan);
    planSlots();

    const auto sides = sidesOf (plan);
    sideFiles = sides.files;
    if (plan.files[0] < 0)
    {
        audio->sides.want ({});
        return;
    }

    WantedSides wanted { {}, static_cast<float> (std::clamp (sides.weight, 0.0, 1.0)) };
    for (size_t side = 0; side < wanted.models.size(); ++side)
    {
        const auto model = modelOf (sideFiles[side]);
        audio->sides.wantDelay (static_cast<int> (side), model, delayOfModel (model));
        const auto isUnheard = (side == 0) == (sides.weight >= 0.5);
        wanted.models[side] = static_cast<std::uint16_t> (stepped && isUnheard ? 0 : model);
    }
    audio->sides.want (wanted);
    updateLevels (plan.excessDb);

    const auto& settings = device.entry.files[static_cast<size_t> (plan.files[0])].settings;
    if (const auto setting = settings.find (dial.name); setting != settings.end())
        choices[dial.name] = setting->second;
}

DialPlan RigPlayer::planFor (const Choices& options) const
{
    auto found = planDial (device.entry, options, dial.name);

    // The dial passes over a broken capture as if it had never been made, unless there is nothing else to play.
    auto playable = found.candidates;
    std::erase_if (playable,
                   [this] (const auto& candidate)
                   {
                       const auto model = modelOf (candidate.file);
                       return model == 0 || models[static_cast<size_t> (model) - 1].broken;
                   });
    if (! playable.empty())
        found.candidates = std::move (playable);
    return found;
}

/** Leaves the nearer captured step alone, and stays with it a little beyond the middle. */
void RigPlayer::applyStepped (DialPlan& newPlan)
{
    if (newPlan.indices[0] < 0)
    {
        steppedFile = -1;
        return;
    }

    const auto playing = std::find_if (newPlan.candidates.begin(),
                                       newPlan.candidates.end(),
                                       [this] (const auto& candidate) { return candidate.file == steppedFile; });
    const auto index = static_cast<int> (playing - newPlan.candidates.begin());
    const auto isNeighbour = index == newPlan.indices[0] || index == newPlan.indices[1];
    const auto stays = isNeighbour && std::abs (newPlan.fraction - 0.5) < 0.1;

    newPlan.snapTo (stays ? index : newPlan.indices[newPlan.fraction >= 0.5 ? 1 : 0]);
    steppedFile = newPlan.files[0];
}

void RigPlayer::updateLevels (double excessDb)
{
    audio->inputLevel.set (gainFromDb (device.input_db));
    audio->outputLevel.set (gainFromDb (device.output_db));
    audio->driveLevel.set (gainFromDb (excessDb));

    // Until the wanted capture is here, the side keeps the level of the one that still plays.
    for (size_t side = 0; side < sideFiles.size(); ++side)
        if (const auto model = modelOf (sideFiles[side]); model == loadedModels[side])
            audio->sideLevels[side].set (
                model == 0 ? 1.0f : gainFromDb (device.entry.files[static_cast<size_t> (sideFiles[side])].input_db));
}

// --- Audio

void RigPlayer::prepare (double newSampleRate, int maxBlockSize, int numChannels)
{
    const std::lock_guard hold (lock);

    sampleRate = newSampleRate > 0.0 && newSampleRate <= 3.0e6 ? newSampleRate : 48000.0;
    blockSize = std::max (maxBlockSize, 1);
    channelCount = numChannels;

    retiredStages.clear();
    retiredTables.clear();
    for (auto& slot : slots)
        if (slot.stage != nullptr)
            slot.stage->prepare (sampleRate, blockSize, channelCount);

    for (int side = 0; side < 2; ++side)
        rebuildBands (side);
    prepared = audio->prepare (sampleRate, blockSize, channelCount, { muted, levelCompensation });
    if (! prepared)
        return;

    publishTone();
    rebuildModelTable();
    for (int side = 0; side < 2; ++side)
    {
        const auto model = audio->sides.loadedModel (side);
        if (const auto* stage = getStage (side); stage != nullptr && model != 0)
            audio->sides.refresh ({ side, model, warmUpOf (*stage), delayOfModel (model) });
    }
    updateLatency();
    recomputeLevelsAndDelays();
}

void RigPlayer::process (float* const* channels, int numChannels, int numSamples) noexcept
{
    audio->process (channels,
                    numChannels,
                    numSamples,
                    { muted.load (std::memory_order_relaxed), levelCompensation.load (std::memory_order_relaxed) });
}

void RigPlayer::setCleanBlend (float cleanShare, float crossoverHz)
{
    audio->cleanBlend.set (cleanShare, crossoverHz);
}

int RigPlayer::latencySamples() const noexcept
{
    return latency.load (std::memory_order_relaxed);
}

float RigPlayer::getMix() const noexcept
{
    return audio->status.mix.load (std::memory_order_relaxed);
}

bool RigPlayer::isAudible() const noexcept
{
    return audio->status.audible.load (std::memory_order_relaxed);
}

const RigStatus& RigPlayer::getStatus() const noexcept
{
    return audio->status;
}

} // namespace mossgate::rigplayer
