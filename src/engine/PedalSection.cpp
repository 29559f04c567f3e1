#include "engine/PedalSection.h"

namespace wrenamp
{
namespace
{

octave::Settings octaveSettings (const ChainSettings& chain) noexcept
{
    return { .amount = chain.octaveEnabled ? std::clamp (chain.octave, 0.0f, 1.0f) : 0.0f,
             .toneHz = chain.octaveToneHz,
             .thresholdDb = chain.gateEnabled ? std::clamp (chain.gateThresholdDb, -90.0f, -20.0f) : -50.0f };
}

envfilter::Settings filterSettings (const ChainSettings& chain) noexcept
{
    return { .amount = chain.filterEnabled ? std::clamp (chain.filter, 0.0f, 1.0f) : 0.0f,
             .bandPass = chain.filterMode == 1,
             .down = chain.filterDirection == 1,
             .resonance = chain.filterResonance,
             .range = chain.filterRange,
             .keepLows = chain.filterKeepLows,
             .keepHz = chain.filterKeepHz,
             .releaseMs = chain.filterReleaseMs };
}

} // namespace

void PedalSection::prepare (double sampleRate,
                            int maximumSamples,
                            const ChainSettings& settings,
                            const StageSwitches& switches)
{
    auto ready = true;
    for (auto& compressor : compressors)
        ready = compressor.prepare (sampleRate, maximumSamples) && ready;
    if (! ready || ! octave.prepare (sampleRate) || ! envelopeFilter.prepare (sampleRate))
        juce::Logger::writeToLog ("WrenAmp: not all pedals work at " + juce::String (sampleRate) + " Hz");

    compressorFader.prepare (sampleRate, settings.compEnabled && settings.comp > 0.0f);
    compressorHistory.prepare (sampleRate);
    compressorsRunning = 0;
    octaveFeed.prepare (sampleRate);
    drive.prepare (sampleRate, maximumSamples, switches.isPresent (Stage::drive), switches.isOn (Stage::drive));

    for (auto& cut : rumbleCuts)
        cut.prepare (sampleRate);
    before.assign (static_cast<std::size_t> (maximumSamples), 0.0f);
    envelopeKey.assign (static_cast<std::size_t> (maximumSamples), 0.0f);
}

void PedalSection::process (const Lanes& block,
                            std::span<const float> lateGate,
                            const ChainSettings& settings,
                            const StageSwitches& switches,
                            StageClock& clock,
                            ChainMeters& meters) noexcept
{
    if (product.isBass())
    {
        juce::FloatVectorOperations::copy (envelopeKey.data(), block[0], block.numSamples);
        if (static_cast<int> (lateGate.size()) == block.numSamples)
            juce::FloatVectorOperations::multiply (envelopeKey.data(), lateGate.data(), block.numSamples);
    }
    else if (product.hasOctave)
    {
        const auto timer = clock.measure (LoadMeter::octave);
        runOctave (block, settings);
    }

    {
        const auto timer = clock.measure (LoadMeter::comp);
        runCompressor (block, settings, meters);
        if (product.isBass())
            rumbleCuts[0].process (block.channels, block.count, block.numSamples, bassRumbleCut (settings));
    }

    if (product.isBass())
    {
        {
            const auto timer = clock.measure (LoadMeter::octave);
            runOctave (block, settings);
            rumbleCuts[1].process (block.channels, block.count, block.numSamples, bassRumbleCut (settings));
        }
        const auto timer = clock.measure (LoadMeter::envelope);
        envelopeFilter.process (block[0], envelopeKey.data(), block.numSamples, filterSettings (settings));
    }
    else if (product.hasDrive)
    {
        const auto timer = clock.measure (LoadMeter::drive);
        drive.process (block,
                       switches.isPresent (Stage::drive),
                       switches.isOn (Stage::drive),
                       { settings.driveGain, settings.driveTone, settings.driveVolumeDb },
                       meters);
    }
}

void PedalSection::runCompressor (const Lanes& block, const ChainSettings& settings, ChainMeters& meters) noexcept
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

void PedalSection::runOctave (const Lanes& block, const ChainSettings& settings) noexcept
{
    const auto shown = settings.octaveEnabled && octaveFeed.wanted.load (std::memory_order_relaxed);
    if (shown)
        juce::FloatVectorOperations::copy (before.data(), block[0], block.numSamples);

    octave.process (block.channels, block.count, block.numSamples, octaveSettings (settings));

    if (shown)
        octaveFeed.write (before.data(), block[0], block.numSamples);
}

} // namespace wrenamp
