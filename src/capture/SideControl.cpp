#include "capture/SideControl.h"

#include "dsp/Smoothing.h"

#include <cmath>

namespace mossgate::rigplayer
{

using wrenamp::dsp::Pace;

namespace
{

constexpr double secondsUntilIdle = 2.0;
constexpr float muchQuieter = 0.7f; // 3 dB

/** Returns the largest change of the mix and of the gain in one chunk. A full fade takes at least four chunks and at
    least 5 ms. */
float largestStep (int numSamples, double rate) noexcept
{
    return std::min (0.25f, static_cast<float> (numSamples / (0.005 * rate)));
}

Ramp stepTowards (float& value, float target, float step) noexcept
{
    const auto from = value;
    value = wrenamp::dsp::moveTowards (value, target, step);
    return { from, value };
}

} // namespace

void SideControl::setWantedDelay (int side, int model, int delay) noexcept
{
    wantedDelays[static_cast<size_t> (side)].store ({ model, delay }, std::memory_order_relaxed);
}

SideControl::Request SideControl::getRequest() const noexcept
{
    // Until the audio thread has carried out the reset, the pending request still belongs to the previous device.
    return isResetPending() ? Request() : request.load (std::memory_order_acquire);
}

void SideControl::reportInstalled (const InstalledModel& model) noexcept
{
    answer = model;
    request.store ({}, std::memory_order_relaxed);
    answered.store (true, std::memory_order_release);
}

void SideControl::reportFailure (int side) noexcept
{
    request.store ({}, std::memory_order_relaxed);
    failedSide.store (side, std::memory_order_release);
}

void SideControl::prepare (double sampleRate) noexcept
{
    const auto newModel = takeAnswer();
    if (isResetPending())
        carryOutReset();
    else if (newModel)
        install (*newModel);

    if (rate > 0.0)
        for (auto& side : sides)
            side.inaudibleSamples = std::llround (static_cast<double> (side.inaudibleSamples) * sampleRate / rate);

    rate = sampleRate;
    idleAfter = std::llround (secondsUntilIdle * rate);
    fadeLength = std::max (static_cast<int> (0.01 * rate), 1);
}

void SideControl::refresh (const InstalledModel& model) noexcept
{
    auto& side = sides[static_cast<size_t> (model.side)];
    side.warmUpDone = side.warmUpDone < side.warmUpLength ? 0 : model.warmUpSamples;
    side.warmUpLength = model.warmUpSamples;
    jumpTo (model.side, model.delay);
}

std::optional<InstalledModel> SideControl::takeAnswer() noexcept
{
    return answered.exchange (false, std::memory_order_acq_rel) ? std::optional (answer) : std::nullopt;
}

void SideControl::install (const InstalledModel& model) noexcept
{
    auto& side = sides[static_cast<size_t> (model.side)];
    side = {};
    side.model = model.model;
    side.warmUpLength = model.warmUpSamples;
    jumpTo (model.side, model.delay);
}

void SideControl::carryOutReset() noexcept
{
    // No request is answered until the reset has been carried out, so everything that is pending belongs to the old
    // device. If a second reset has arrived meanwhile, this exchange covers it as well.
    request.store ({}, std::memory_order_relaxed);
    answered.store (false, std::memory_order_relaxed);
    failedSide.store (-1, std::memory_order_relaxed);
    resetRequested.exchange (false, std::memory_order_acq_rel);

    sides = {};
    wanted = {};
    quietWarmUp = QuietWarmUp::notNeeded;
    mix = gain = 0.0f;
    jumpTo (0, 0);
    jumpTo (1, 0);
}

Morph SideControl::advance (int numSamples, Source source, Pace pace, float nextInputGain) noexcept
{
    const auto step = largestStep (numSamples, rate);
    if (source == Source::OldDevice)
        return { { mix, mix }, stepTowards (gain, 0.0f, step) };

    takeFailure();
    const auto hasChanged = updateWanted();
    const auto wasFadedOut = ! isAudible();
    if (wasFadedOut)
        forgetPreviousDevice();
    updateQuietWarmUp (pace, nextInputGain);

    const auto plan = pace == Pace::stay ? planHeldSound() : planWantedSound();
    // A model of the previous device can no longer be loaded.
    for (size_t i = 0; i < sides.size(); ++i)
        sides[i].plannedModel = isFromThisDevice (plan.models[i]) ? plan.models[i] : 0;
    if (pace == Pace::jump)
        mix = plan.mix;
    const auto mixRamp = stepTowards (mix, plan.mix, step);

    const auto isOn = source == Source::CleanSignal || (source == Source::Captures && canKeepPlaying (mixRamp, pace));
    if (pace == Pace::jump && ! isOn)
        gain = 0.0f;
    const auto gainRamp = stepTowards (gain, isOn ? 1.0f : 0.0f, step);

    updateIdle (mixRamp, hasChanged, numSamples);
    updateDelays (mixRamp);
    updateStatus (mixRamp);
    requestModel (wasFadedOut);
    return { mixRamp, gainRamp };
}

void SideControl::takeFailure() noexcept
{
    if (const auto index = failedSide.exchange (-1, std::memory_order_acquire); index >= 0)
    {
        auto& side = sides[static_cast<size_t> (index)];
        side.failedModel = std::exchange (side.requestedModel, 0);
    }
}

/** Returns whether the wanted sides have changed. */
bool SideControl::updateWanted() noexcept
{
    const auto latest = latestWanted.load (std::memory_order_acquire);
    if (latest == wanted)
        return false;

    for (size_t i = 0; i < sides.size(); ++i)
    {
        auto& side = sides[i];
        if (side.idle || latest.models[i] != wanted.models[i])
            side.failedModel = 0;
        if (std::exchange (side.idle, false))
            side.warmUpDone = 0;
    }

    wanted = latest;
    return true;
}

/** Clears the models of the previous device, so that the new one starts like the first. */
void SideControl::forgetPreviousDevice() noexcept
{
    for (size_t i = 0; i < sides.size(); ++i)
        if (isFromPreviousDevice (i))
            sides[i].model = 0;
    if (sides[0].model == 0 && sides[1].model == 0)
        mix = 0.0f;
}

/** The state of a model depends on the input level that it has played. If the next sound has a much lower level, a
    model that already plays would be too loud at first. The next capture then warms up at the lower level on the free
    side, even if the other side plays the same capture. */
void SideControl::updateQuietWarmUp (Pace pace, float nextInputGain) noexcept
{
    const auto side = freeSide();
    if (pace == Pace::stay)
    {
        if (nextInputGain >= muchQuieter)
            quietWarmUp = QuietWarmUp::notNeeded;
        else if (quietWarmUp == QuietWarmUp::notNeeded)
            quietWarmUp = QuietWarmUp::pending;

        if (quietWarmUp == QuietWarmUp::pending && mix == mixWithout (side))
        {
            quietWarmUp = QuietWarmUp::begun;
            sides[side].idle = false;
            sides[side].warmUpDone = 0;
        }
        return;
    }

    // Both sides may have the next capture now. Warm up the side that has played at the higher level again: the mix
    // then moves to the other side.
    if (pace == Pace::jump && quietWarmUp != QuietWarmUp::notNeeded && isNextCaptureReady())
        sides[1 - side].warmUpDone = 0;
    quietWarmUp = QuietWarmUp::notNeeded;
}

/** Plans for Pace::stay: the present sound plays on. The next capture goes to the free side, even if it belongs on the
    other one later. */
SideControl::Plan SideControl::planHeldSound() const noexcept
{
    Plan plan { { sides[0].model, sides[1].model }, mix };
    const auto next = wanted.getMainModel();
    const auto isLoaded = sides[0].model == next || sides[1].model == next;
    if (next != 0 && (! isLoaded || quietWarmUp != QuietWarmUp::notNeeded))
    {
        plan.models[freeSide()] = next;
        plan.mix = mixWithout (freeSide());
    }
    return plan;
}

SideControl::Plan SideControl::planWantedSound() const noexcept
{
    return { { wanted.models[0], wanted.models[1] }, wantedMix() };
}

/** Returns the wanted weight when both sides are ready and have their wanted models. Otherwise the side that is ready
    and fits best plays alone. */
float SideControl::wantedMix() const noexcept
{
    const std::array ready { sides[0].isReady(), sides[1].isReady() };
    if (! ready[0] || ! ready[1])
        return ready[0] ? 0.0f : ready[1] ? 1.0f : mix;

    const std::array fits { sides[0].model == wanted.models[0], sides[1].model == wanted.models[1] };
    if (fits[0] && fits[1])
        return std::clamp (wanted.weight, 0.0f, 1.0f);
    if (fits[0] || fits[1])
        return fits[0] ? 0.0f : 1.0f;
    const auto next = wanted.getMainModel();
    if (sides[0].model == next || sides[1].model == next)
        return sides[0].model == next ? 0.0f : 1.0f;
    return mix <= 0.5f ? 0.0f : 1.0f;
}

/** Returns whether the side needs another model and the other side cannot take over meanwhile. If the side is audible,
    the output is faded out for the change. */
bool SideControl::mustLoadInPlace (size_t side) const noexcept
{
    return sides[side].needsLoad() && ! sides[1 - side].canTakeOver();
}

/** Returns whether all audible sides can play on. */
bool SideControl::canKeepPlaying (Ramp mixRamp, Pace pace) const noexcept
{
    for (size_t i = 0; i < sides.size(); ++i)
    {
        // A capture of the previous device plays on only with Pace::stay.
        const auto mustEnd = pace != Pace::stay && isFromPreviousDevice (i);
        if (! isInaudible (i, mixRamp) && (mustEnd || ! sides[i].isReady() || mustLoadInPlace (i)))
            return false;
    }
    return true;
}

/** Continues the warm-ups. A side that has been ready but inaudible for some time becomes idle. */
void SideControl::updateIdle (Ramp mixRamp, bool hasChanged, int numSamples) noexcept
{
    for (size_t i = 0; i < sides.size(); ++i)
    {
        auto& side = sides[i];
        const auto canIdle = ! hasChanged && side.isReady() && isInaudible (i, mixRamp) && ! side.needsLoad();
        if (canIdle && side.inaudibleSamples >= idleAfter && idleAfter > 0)
        {
            side.idle = true;
            jumpTo (static_cast<int> (i), delays[i].target);
        }

        if (side.idle)
            RigStatus::count (status.chunksIdle[i]);
        else if (side.model != 0 && ! side.isLoading())
            side.warmUpDone += numSamples;
        side.inaudibleSamples = canIdle ? side.inaudibleSamples + numSamples : 0;
    }
}

void SideControl::updateDelays (Ramp mixRamp) noexcept
{
    for (size_t i = 0; i < sides.size(); ++i)
    {
        const auto wantedDelay = wantedDelays[i].load (std::memory_order_relaxed);
        if (wantedDelay.model != sides[i].model || wantedDelay.samples == delays[i].target)
            continue;

        if (isInaudible (i, mixRamp))
            jumpTo (static_cast<int> (i), wantedDelay.samples);
        else
            delays[i].crossfadeTo (wantedDelay.samples, fadeLength);
    }
}

void SideControl::updateStatus (Ramp mixRamp) noexcept
{
    status.mix.store (mix, std::memory_order_relaxed);
    status.audible.store (gain > 0.0f, std::memory_order_relaxed);
    for (size_t i = 0; i < sides.size(); ++i)
    {
        status.models[i].store (sides[i].model, std::memory_order_relaxed);
        status.idle[i].store (sides[i].idle, std::memory_order_relaxed);
    }

    if (sides[0].warmUpDone < sides[0].warmUpLength || sides[1].warmUpDone < sides[1].warmUpLength)
        RigStatus::count (status.chunksWarmingUp);

    const auto jump = std::abs (mixRamp.to - mixRamp.from);
    if (jump > 0.02f)
    {
        RigStatus::count (status.mixJumps);
        if (jump > status.largestMixJump.load (std::memory_order_relaxed))
            status.largestMixJump.store (jump, std::memory_order_relaxed);
    }
}

/** Requests a planned model that is missing, one at a time. Only an inaudible side gets another model. */
void SideControl::requestModel (bool wasFadedOut) noexcept
{
    if (sides[0].isLoading() || sides[1].isLoading())
        return;

    const auto isEmpty = sides[0].model == 0 && sides[1].model == 0;
    for (size_t i = 0; i < sides.size(); ++i)
    {
        // A new device starts with its main capture, which plays alone until the other one has been loaded.
        const auto isFirst = isEmpty && i == wanted.getMainSide();
        const auto mayChange = mix == mixWithout (i) || (wasFadedOut && mustLoadInPlace (i));
        if (sides[i].needsLoad() && (isFirst || mayChange))
        {
            sides[i].requestedModel = sides[i].plannedModel;
            request.store ({ sides[i].requestedModel, static_cast<int> (i) }, std::memory_order_release);
            return;
        }
    }
}

void SideControl::advanceDelays (int numSamples) noexcept
{
    for (auto& delay : delays)
        delay.advance (numSamples);
}

bool SideControl::isNextCaptureReady() const noexcept
{
    const auto next = latestWanted.load (std::memory_order_acquire).getMainModel();
    if (next == 0)
        return true;
    if (! isFromThisDevice (next))
        return false; // `latestWanted` still belongs to the previous device

    const auto hasFailed = [next] (const Side& side) { return side.failedModel == next; };
    const auto canPlay = [next] (const Side& side) { return side.model == next && side.isReady(); };
    if (std::any_of (sides.begin(), sides.end(), hasFailed))
        return true;
    if (quietWarmUp != QuietWarmUp::notNeeded)
        return quietWarmUp == QuietWarmUp::begun && canPlay (sides[freeSide()]);
    return std::any_of (sides.begin(), sides.end(), canPlay);
}

bool SideControl::isPreviousDeviceAudible() const noexcept
{
    return isAudible() && ((mix < 1.0f && isFromPreviousDevice (0)) || (mix > 0.0f && isFromPreviousDevice (1)));
}

bool SideControl::isFromPreviousDevice (size_t side) const noexcept
{
    return sides[side].model != 0 && ! isFromThisDevice (sides[side].model);
}

void SideControl::jumpTo (int side, int delay) noexcept
{
    delays[static_cast<size_t> (side)].jumpTo (delay);
    needsHistoryReset[static_cast<size_t> (side)] = true;
}

} // namespace mossgate::rigplayer
