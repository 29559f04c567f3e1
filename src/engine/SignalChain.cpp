#include "engine/SignalChain.h"

#include "dsp/BadSamples.h"
#include "engine/ProductSettings.h"
#include "tables/Options.h"

namespace wrenamp
{
namespace
{

eq::Parameters equaliserParameters (const juce::AudioProcessorValueTreeState& parameters)
{
    const auto live = [&] (const juce::String& id) { return parameters.getRawParameterValue (id); };

    eq::Parameters eq;
    eq.highPassOn = live (ids::preampEqHpfOn);
    eq.highPassHz = live (ids::preampEqHpfHz);
    eq.highPassSlope = live (ids::preampEqHpfSlope);
    eq.lowShelfDb = live (ids::preampEqLoDb);
    eq.lowShelfHz = live (ids::preampEqLoHz);
    for (int band = 0; band < eqBandCount; ++band)
    {
        const auto slot = static_cast<std::size_t> (band);
        eq.bandDb[slot] = live (bandDbId (band));
        eq.bandHz[slot] = live (bandHzId (band));
        eq.bandQ[slot] = live (bandQId (band));
    }
    eq.band3On = live (ids::preampEqB3On);
    eq.highShelfDb = live (ids::preampEqHiDb);
    eq.highShelfHz = live (ids::preampEqHiHz);
    eq.lowPassOn = live (ids::preampEqLpfOn);
    eq.lowPassHz = live (ids::preampEqLpfHz);
    eq.lowPassSlope = live (ids::preampEqLpfSlope);
    eq.mode = live (ids::preampEqMode);
    return eq;
}

void copyFirstLane (const Lanes& block, int from) noexcept
{
    for (int lane = from; lane < block.count; ++lane)
        juce::FloatVectorOperations::copy (block[lane], block[0], block.numSamples);
}

float peakOfAll (const Lanes& block) noexcept
{
    auto peak = 0.0f;
    for (int lane = 0; lane < block.count; ++lane)
        peak = std::max (peak, peakOf (block[lane], block.numSamples));
    return peak;
}

} // namespace

SignalChain::SignalChain (core::CapturedBlock& capturesToPlay,
                          const juce::AudioProcessorValueTreeState& parameters,
                          const juce::AudioParameterBool& hostBypassParameter,
                          const Product& productToPlay)
    : captures (capturesToPlay),
      amp (captures, equaliserParameters (parameters), productToPlay.isBass()),
      product (productToPlay),
      switches (parameters, product),
      settingsReader (parameters, product),
      hostBypassOn (hostBypassParameter),
      glowWanted (productSettingLitByGuitar (product)),
      stereoMode (parameters.getRawParameterValue (ids::stereoMode)),
      inTrim (parameters.getRawParameterValue (ids::inTrim)),
      outTrim (parameters.getRawParameterValue (ids::outTrim)),
      outBoost (parameters.getRawParameterValue (ids::outBoost)),
      preampBoost (parameters.getRawParameterValue (ids::preampBoost)),
      limiterCeiling (parameters.getRawParameterValue (ids::limiterCeiling)),
      tunerMute (parameters.getRawParameterValue (ids::tunerMute)),
      packLevelComp (parameters.getRawParameterValue (ids::packLevelComp)),
      driveGain (parameters.getRawParameterValue (ids::driveGain)),
      driveTone (parameters.getRawParameterValue (ids::driveTone)),
      driveVolume (parameters.getRawParameterValue (ids::driveVolume))
{
    for (int i = 0; i < selectorCount; ++i)
        selectors[static_cast<std::size_t> (i)] =
            parameters.getRawParameterValue (core::CapturedBlock::selectionKey (ids::preamp, i));
}

void SignalChain::prepare (double sampleRate, int maximumSamples, int numLanes)
{
    rate = sampleRate;
    const auto isOn = [this] (Stage stage) { return switches.isEnabled (stage); };

    folded.assign (static_cast<std::size_t> (maximumSamples), 0.0f);
    folding = false;
    hostBypass.prepare (rate, maximumSamples, hostBypassOn.get());
    glow.prepare (rate);

    rumbleFilter.prepare (rate);
    gateDecaysFast = false;
    gate.configure ({});
    if (! gate.prepare (rate, numLanes, maximumSamples, isOn (Stage::gate)))
        juce::Logger::writeToLog ("WrenAmp: no noise gate at " + juce::String (rate) + " Hz");

    const auto settings = settingsReader.read (0.0);
    for (auto& compressor : compressors)
        if (! compressor.prepare (rate, maximumSamples))
            juce::Logger::writeToLog ("WrenAmp: no compressor at " + juce::String (rate) + " Hz");
    compressorFader.prepare (rate, settings.compEnabled && settings.comp > 0.0f);
    compressorHistory.prepare (rate);
    compressorsRunning = 0;

    drive.prepare (rate, maximumSamples, isOn (Stage::drive));
    amp.prepare (rate, maximumSamples, numLanes, isOn (Stage::amp));
    effects.prepare (rate, maximumSamples, numLanes);
    cab.prepare (rate, maximumSamples, numLanes, isOn (Stage::cabIr));
    boostGain.reset (rate, 0.02);
    limiter.prepare (rate, maximumSamples, numLanes, isOn (Stage::limit));
}

int SignalChain::followLatency()
{
    const auto ampLatency = amp.latencySamples();
    amp.wire.follow (ampLatency, rate);

    const auto driveInChain = ! product.isBass() && product.hasDrive && switches.isPresent (Stage::drive);
    const auto total = ampLatency + (driveInChain ? drive::Drive::latencySamples : 0) + limiter.getLatencySamples();
    hostBypass.setLatency (total);
    return total;
}

int SignalChain::lanesOfAmp (int numLanes) const noexcept
{
    const auto stereo = ! product.isBass() && optionIndex (stereoModeNames, read (stereoMode)) == 1;
    return stereo ? numLanes : std::min (numLanes, 1);
}

int SignalChain::lanesOfEffects (int numLanes) const noexcept
{
    const auto mono = ! product.isBass() && optionIndex (stereoModeNames, read (stereoMode)) == 0;
    return mono ? std::min (numLanes, 1) : numLanes;
}

bool SignalChain::isBoosted() const noexcept
{
    if (! switches.isEnabled (Stage::amp) || product.isBass())
        return false;

    const auto selector = boostSelector.load (std::memory_order_relaxed);
    return selector < 0 ? read (preampBoost) > 0.5f : read (selectors[static_cast<std::size_t> (selector)]) > 0.5f;
}

void SignalChain::process (const Lanes& block, double hostBpm) noexcept
{
    StageClock clock;
    const auto started = std::chrono::steady_clock::now();

    // One bad sample from a driver would otherwise stay in the filters.
    for (int lane = 0; lane < block.count; ++lane)
        dsp::silenceBadSamples (block[lane], block.numSamples);

    foldInputs (block);
    demoRiff.process (block, rate);
    hostBypass.remember (block);
    inputGain.process (block, juce::Decibels::decibelsToGain (read (inTrim)));
    if (isTunerOn())
        tunerInput.write (block[0], block.numSamples);

    const auto settings = settingsReader.read (hostBpm);
    captures.rig.levelCompensation.store (read (packLevelComp) > 0.5f, std::memory_order_relaxed);

    const auto ampLanes = block.first (lanesOfAmp (block.count));
    const auto effectLanes = block.first (lanesOfEffects (block.count));

    {
        const auto timer = clock.measure (LoadMeter::gate);
        runGate (ampLanes, settings);
    }
    {
        const auto timer = clock.measure (LoadMeter::comp);
        runCompressor (ampLanes, settings);
    }
    {
        const auto timer = clock.measure (LoadMeter::drive);
        runDrive (ampLanes);
    }

    amp.process (ampLanes, switches.isEnabled (Stage::amp), clock, meters);
    if (settings.gateAtEnd)
        applyGate (ampLanes);
    if (ampLanes.count < effectLanes.count)
        copyFirstLane (effectLanes, ampLanes.count);

    effects.process (effectLanes, settings, TimeEffects::Place::beforeCab, clock);
    {
        const auto timer = clock.measure (LoadMeter::cab);
        cab.process (effectLanes, settings.cabEnabled, meters);
    }
    effects.process (effectLanes, settings, TimeEffects::Place::afterCab, clock);
    {
        const auto timer = clock.measure (LoadMeter::out);
        boostGain.setTargetValue (isBoosted() ? juce::Decibels::decibelsToGain (read (outBoost)) : 1.0f);
        if (boostGain.isSmoothing() || boostGain.getTargetValue() != 1.0f)
            for (int i = 0; i < block.numSamples; ++i)
            {
                const auto gain = boostGain.getNextValue();
                for (int lane = 0; lane < block.count; ++lane)
                    block[lane][i] *= gain;
            }
        outputGain.process (block, juce::Decibels::decibelsToGain (read (outTrim)));
    }
    {
        const auto timer = clock.measure (LoadMeter::limit);
        limiter.process (effectLanes, switches.isEnabled (Stage::limit), read (limiterCeiling), meters);
    }
    {
        const auto timer = clock.measure (LoadMeter::out);
        copyFirstLane (block, effectLanes.count);
        finish (block);
    }

    auto times = clock.getTimes();
    times[LoadMeter::total] = (std::chrono::steady_clock::now() - started) / std::chrono::nanoseconds (1);
    load.report (times, block.numSamples, rate);
}

void SignalChain::foldInputs (const Lanes& block) noexcept
{
    const auto stereo = ! product.isBass() && optionIndex (stereoModeNames, read (stereoMode)) == 1;
    if (block.count < 2 || stereo)
    {
        folding = false;
        return;
    }

    if (! std::exchange (folding, true))
        inputMixer.prepare (0b11, rate);

    const auto choice = inputChoice.load (std::memory_order_relaxed);
    if (choice == 2)
        inputMixer.route (InputMixer::Mode::sum, 0, 1);
    else
        inputMixer.route (InputMixer::Mode::one, choice == 1 ? 1 : 0);

    auto* mono = folded.data();
    inputMixer.process (block.channels, 2, &mono, 1, block.numSamples);
    juce::FloatVectorOperations::copy (block[0], mono, block.numSamples);
}

void SignalChain::runGate (const Lanes& block, const ChainSettings& settings) noexcept
{
    const auto peak = peakOfAll (block);
    const auto inputDb = levelDb (peak);
    meters.inputDb.store (inputDb, std::memory_order_relaxed);
    if (peak > 1.0f)
        meters.inputClipped.store (true, std::memory_order_relaxed);
    if (glowWanted.load (std::memory_order_relaxed))
    {
        raisePeak (meters.guitarPeak, peak);
        raisePeak (meters.guitarTransient, glow.process (block[0], block.numSamples));
    }

    // 50 Hz: below the lowest string, above the rumble.
    rumbleFilter.process (block.channels, block.count, block.numSamples, { .highPassOn = true, .highPassHz = 50.0 });

    if (settings.gateDecayFast != gateDecaysFast)
    {
        gateDecaysFast = settings.gateDecayFast;
        gate.configure ({ .closeMs = gateDecaysFast ? 35.0f : 100.0f });
    }
    gate.process (block.channels, block.count, block.numSamples, settings.gateEnabled, settings.gateThresholdDb);
    if (! settings.gateAtEnd)
        applyGate (block);

    const auto gateGain = gate.getLastGain();
    meters.gateGainDb.store (levelDb (gateGain), std::memory_order_relaxed);
    if (gateGain < 0.9f && inputDb > settings.gateThresholdDb)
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

void SignalChain::runCompressor (const Lanes& block, const ChainSettings& settings) noexcept
{
    const auto ramp = compressorFader.next (settings.compEnabled && settings.comp > 0.0f, block.numSamples);
    const compressor::Settings wanted { settings.comp,
                                        settings.compThresholdDb,
                                        settings.compRatio,
                                        std::clamp (settings.compAttack, 0, 2),
                                        std::clamp (settings.compRelease, 0, 2),
                                        static_cast<compressor::Character> (
                                            std::clamp (settings.compCharacter, 0, 4)) };

    // A lane that joins the others must not listen before it plays.
    if (block.count > compressorsRunning && compressorsRunning > 0 && settings.comp > 0.0f)
        compressors[1].startWith (std::min (1.0f, settings.comp));
    compressorsRunning = block.count;

    compressors[0].setTapsWanted (compressorHistoryWanted.load (std::memory_order_relaxed));
    for (int lane = 0; lane < block.count; ++lane)
        compressors[static_cast<std::size_t> (lane)].process (block[lane], block.numSamples, ramp, wanted);

    if (const auto* taps = compressors[0].getTaps())
        compressorHistory.push (*taps);
    meters.compReductionDb.store (compressors[0].getGainReductionDb(), std::memory_order_relaxed);
}

void SignalChain::runDrive (const Lanes& block) noexcept
{
    if (driveGain == nullptr || ! product.hasDrive || product.isBass() || ! switches.isPresent (Stage::drive))
        drive.rest();
    else
        drive.process (
            block, switches.isOn (Stage::drive), { read (driveGain), read (driveTone), read (driveVolume) }, meters);
}

void SignalChain::finish (const Lanes& block) noexcept
{
    hostBypass.process (block, hostBypassOn.get());
    tunerGain.process (block, switches.isEnabled (Stage::tuner) && read (tunerMute) > 0.5f ? 0.0f : 1.0f);

    for (int lane = 0; lane < block.count; ++lane)
        dsp::silenceBadSamples (block[lane], block.numSamples);

    const auto peak = peakOfAll (block);
    meters.outputDb.store (levelDb (peak), std::memory_order_relaxed);
    if (peak > 1.0f)
        meters.outputClipped.store (true, std::memory_order_relaxed);
}

} // namespace wrenamp
