#include "engine/SignalChain.h"

#include "dsp/BadSamples.h"
#include "engine/EqualiserParameters.h"
#include "engine/ParameterIds.h"
#include "engine/ProductSettings.h"

namespace wrenamp
{
SignalChain::SignalChain (core::CapturedBlock& capturesToPlay,
                          const juce::AudioProcessorValueTreeState& parameters,
                          const juce::AudioParameterBool& hostBypassParameter,
                          const Product& productToPlay)
    : pedals (productToPlay),
      amp (capturesToPlay, eq::liveParameters (parameters), productToPlay.isBass()),
      effects (productToPlay),
      cab (productToPlay),
      captures (capturesToPlay),
      product (productToPlay),
      settingsReader (parameters, product),
      hostBypassOn (hostBypassParameter),
      outTrimDb (*parameters.getRawParameterValue (ids::outTrim)),
      glowWanted (productSettingLitByGuitar (product))
{
}

void SignalChain::prepare (double sampleRate, int maximumSamples, int numLanes)
{
    rate = sampleRate;
    const auto& settings = settingsReader.read (0.0);
    const auto isOn = [&settings] (Stage stage) { return settings.stages.isEnabled (stage); };

    folded.assign (static_cast<std::size_t> (maximumSamples), 0.0f);
    inputMixer.prepare (0b11, rate);
    secondAmp.prepare (rate, isStereo (settings), 0.2);   // its captures warm up
    secondSide.prepare (rate, ! isMono (settings), 0.02); // its effects hear the start of the sound
    const auto longestLatency = static_cast<int> (std::ceil (0.5 * rate));
    hostBypass.prepare (rate, maximumSamples, ! hostBypassOn.get(), longestLatency);
    glow.prepare (rate);
    meters.prepare (rate);

    for (auto* gain : { &inputGain, &outputGain, &lastGain })
        gain->prepare (rate);
    for (auto* cut : { &rumbleFilter, &bassAmpCut, &bassOutputCut })
        cut->prepare (rate);
    gateDecaysFast = false;
    gate.configure ({});
    if (! gate.prepare (rate, numLanes, maximumSamples, isOn (Stage::gate)))
        juce::Logger::writeToLog ("WrenAmp: no noise gate at " + juce::String (rate) + " Hz");

    pedals.prepare (rate, maximumSamples, settings);
    amp.prepare (rate, maximumSamples, numLanes, isOn (Stage::amp));
    effects.prepare (rate, maximumSamples, numLanes, settings);
    cab.prepare (rate, maximumSamples, numLanes, isOn (Stage::cabIr), settings.cab.mix);
    boostGain.reset (rate, 0.02);
    boostGain.setCurrentAndTargetValue (boostGainFor (settings));
    limiter.prepare (rate, maximumSamples, numLanes, isOn (Stage::limit));
}

int SignalChain::followLatency()
{
    const auto total =
        pedals.latencySamples (settingsReader.switches.read()) + amp.followLatency() + limiter.latencySamples();
    latency.store (total, std::memory_order_relaxed);
    return total;
}

/** Both inputs have an amplifier of their own. */
bool SignalChain::isStereo (const ChainSettings& settings) const noexcept
{
    return ! product.isBass() && settings.in.stereoMode == 1;
}

/** Both sides sound the same to the end. */
bool SignalChain::isMono (const ChainSettings& settings) const noexcept
{
    return ! product.isBass() && settings.in.stereoMode == 0;
}

float SignalChain::boostGainFor (const ChainSettings& settings) const noexcept
{
    // A bass has no boost switch: its amplifier always plays with the boost.
    const std::array boosts { settings.amp.boosted, settings.amp.selector1On, settings.amp.selector2On };
    const auto boostSwitch = static_cast<std::size_t> (boostSelector.load (std::memory_order_relaxed) + 1);
    const auto boosted = settings.stages.isEnabled (Stage::amp) && (product.isBass() || boosts[boostSwitch]);
    return boosted ? juce::Decibels::decibelsToGain (settings.amp.boostDb) : 1.0f;
}

void SignalChain::process (const Lanes& block, double hostBpm) noexcept
{
    StageClock clock;
    const auto started = std::chrono::steady_clock::now();

    const auto& settings = keepsSettings (block.numSamples) ? settingsReader.getLast() : settingsReader.read (hostBpm);
    takeInput (block, settings);
    if (settings.stages.isEnabled (Stage::tuner))
    {
        const auto timer = clock.measure (Stage::tuner);
        tunerInput.write (block[0], block.numSamples);
    }

    // A second lane that nobody hears takes no time.
    const auto ownAmp = secondAmp.next (isStereo (settings), block.numSamples);
    const auto ownSide = secondSide.next (! isMono (settings), block.numSamples);
    const auto ampLanes = block.first (ownAmp.isAudible() ? block.count : 1);
    const auto effectLanes = block.first (ownSide.isAudible() ? block.count : 1);

    {
        const auto timer = clock.measure (Stage::gate);
        runGate (ampLanes, settings);
    }
    const auto lateGate = settings.gate.atEnd ? gate.getGainCurve() : std::span<const float>();
    const ChainTurn turn { settings, clock, meters };
    pedals.process (ampLanes, lateGate, turn);
    playAmp (ampLanes, settings, clock);

    spread (effectLanes, ownAmp);
    effects.process (effectLanes, TimeEffects::Place::beforeCab, turn);
    playCab (effectLanes, settings, clock);
    effects.process (effectLanes, TimeEffects::Place::afterCab, turn);
    spread (block, ownSide);

    {
        const auto timer = clock.measure (Stage::out);
        applyOutputGain (block, settings);
    }
    {
        const auto timer = clock.measure (Stage::limit);
        limiter.process (block, settings.stages.isEnabled (Stage::limit), settings.limiter.ceilingDb, meters);
    }
    {
        const auto timer = clock.measure (Stage::out);
        finish (block, settings);
    }

    auto times = clock.getTimes();
    times[LoadMeter::total] = (std::chrono::steady_clock::now() - started) / std::chrono::nanoseconds (1);
    meters.load.report (times, block.numSamples, rate);
}

/** With the levels of the next sound the old amplifier could be far too loud. */
bool SignalChain::keepsSettings (int numSamples) noexcept
{
    const auto change = soundChanges.load (std::memory_order_acquire);
    const auto isNew = std::exchange (lastSoundChange, change) != change;
    if (captures.rig.isLeaving())
    {
        patience = 0; // silence follows, in which the levels can change unheard
        return true;
    }

    const auto isUnderWay = change % 2 == 1;
    if (isNew)
        patience = static_cast<int> (0.3 * rate); // some captures never come
    patience = isUnderWay || ! captures.rig.playsWanted() ? std::max (0, patience - numSamples) : 0;

    // A lower level is welcome before the captures are there.
    const auto getsLouder = outTrimDb.load (std::memory_order_relaxed) > settingsReader.getLast().out.trimDb;
    return patience > 0 && (isUnderWay || getsLouder);
}

void SignalChain::takeInput (const Lanes& block, const ChainSettings& settings) noexcept
{
    // One bad sample from a driver would otherwise stay in the filters.
    for (int lane = 0; lane < block.count; ++lane)
        dsp::silenceBadSamples (block[lane], block.numSamples);

    foldInputs (block, settings);
    demoRiff.process (block, rate);
    hostBypass.begin (block, ! hostBypassOn.get(), latency.load (std::memory_order_relaxed));
    inputGain.process (block, juce::Decibels::decibelsToGain (settings.in.trimDb));
}

/** Puts the chosen input into the first lane. In stereo each lane keeps its own. */
void SignalChain::foldInputs (const Lanes& block, const ChainSettings& settings) noexcept
{
    if (block.count < 2)
        return;

    const auto choice = isStereo (settings) ? 0 : inputChoice.load (std::memory_order_relaxed);
    if (choice == 2)
        inputMixer.route (InputMixer::Mode::sum, 0, 1);
    else
        inputMixer.route (InputMixer::Mode::one, choice);

    auto* mono = folded.data();
    inputMixer.process (block.channels, 2, &mono, 1, block.numSamples);
    juce::FloatVectorOperations::copy (block[0], mono, block.numSamples);
}

void SignalChain::runGate (const Lanes& block, const ChainSettings& settings) noexcept
{
    const auto peak = peakOf (block);
    const auto inputDb = levelDb (peak);
    meters.inputDb.store (inputDb, std::memory_order_relaxed);
    raisePeak (meters.inputPeak, peak);
    if (peak > 1.0f)
        meters.inputClipped.store (true, std::memory_order_relaxed);
    if (glowWanted.load (std::memory_order_relaxed))
    {
        raisePeak (meters.guitarPeak, peak);
        raisePeak (meters.guitarTransient, glow.process (block[0], block.numSamples));
    }

    // 50 Hz: below the lowest string of a guitar, above the rumble.
    const dsp::CutFilter::Settings guitarCut { .highPassOn = true, .highPassHz = 50.0 };
    rumbleFilter.process (
        block.channels, block.count, block.numSamples, product.isBass() ? bassRumbleCut (settings) : guitarCut);

    if (settings.gate.decaysFast != gateDecaysFast)
    {
        gateDecaysFast = settings.gate.decaysFast;
        gate.configure ({ .closeMs = gateDecaysFast ? 35.0f : 100.0f });
    }
    gate.process (block.channels,
                  block.count,
                  block.numSamples,
                  settings.stages.isEnabled (Stage::gate),
                  settings.gate.thresholdDb);
    if (! settings.gate.atEnd)
        applyGate (block);

    const auto gateGain = gate.getLastGain();
    meters.gateGainDb.store (levelDb (gateGain), std::memory_order_relaxed);
    if (gateGain < 0.9f && inputDb > settings.gate.thresholdDb)
        meters.gateClosedOnSignal.store (true, std::memory_order_relaxed);
}

void SignalChain::applyGate (const Lanes& block) noexcept
{
    const auto curve = gate.getGainCurve();
    if (static_cast<int> (curve.size()) != block.numSamples)
        return;

    for (int lane = 0; lane < block.count; ++lane)
        juce::FloatVectorOperations::multiply (block[lane], curve.data(), block.numSamples);
}

void SignalChain::playAmp (const Lanes& block, const ChainSettings& settings, StageClock& clock) noexcept
{
    captures.rig.levelCompensation.store (settings.amp.levelsCaptures, std::memory_order_relaxed);
    amp.process (block, settings.stages.isEnabled (Stage::amp), clock, meters);

    const auto timer = clock.measure (LoadMeter::ampEq);
    if (product.isBass())
        bassAmpCut.process (block.channels, block.count, block.numSamples, bassRumbleCut (settings));
    if (settings.gate.atEnd)
        applyGate (block);
}

void SignalChain::playCab (const Lanes& block, const ChainSettings& settings, StageClock& clock) noexcept
{
    const auto timer = clock.measure (Stage::cabIr);
    cab.process (block, settings.stages.isEnabled (Stage::cabIr), settings.cab.mix, meters);
    if (product.isBass())
        bassOutputCut.process (block.channels, block.count, block.numSamples, bassOutputCuts (settings));
}

void SignalChain::applyOutputGain (const Lanes& block, const ChainSettings& settings) noexcept
{
    boostGain.setTargetValue (boostGainFor (settings));
    if (boostGain.isSmoothing() || boostGain.getTargetValue() != 1.0f)
        for (int i = 0; i < block.numSamples; ++i)
        {
            const auto gain = boostGain.getNextValue();
            for (int lane = 0; lane < block.count; ++lane)
                block[lane][i] *= gain;
        }
    outputGain.process (block, juce::Decibels::decibelsToGain (settings.out.trimDb));
}

void SignalChain::finish (const Lanes& block, const ChainSettings& settings) noexcept
{
    hostBypass.end (block);
    const auto isMuted = (settings.stages.isEnabled (Stage::tuner) && settings.in.tunerMutes)
                         || hasEnded.load (std::memory_order_relaxed);
    lastGain.process (block, isMuted ? 0.0f : 1.0f);

    for (int lane = 0; lane < block.count; ++lane)
        dsp::silenceBadSamples (block[lane], block.numSamples);

    const auto peak = peakOf (block);
    raisePeak (meters.outputPeak, peak);
    if (peak > 1.0f)
        meters.outputClipped.store (true, std::memory_order_relaxed);
}

} // namespace wrenamp
