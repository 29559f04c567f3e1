#include "engine/PedalSection.h"

namespace wrenamp
{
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

    compressorFader.prepare (sampleRate, switches.isEnabled (Stage::comp) && settings.comp.mix > 0.0);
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
    else if (switches.isOffered (Stage::octave))
    {
        const auto timer = clock.measure (LoadMeter::octave);
        runOctave (block, settings.octave, switches.isEnabled (Stage::octave));
    }

    {
        const auto timer = clock.measure (LoadMeter::comp);
        runCompressor (block, settings.comp, switches.isEnabled (Stage::comp), meters);
        if (product.isBass())
            rumbleCuts[0].process (block.channels, block.count, block.numSamples, bassRumbleCut (settings));
    }

    if (product.isBass())
    {
        {
            const auto timer = clock.measure (LoadMeter::octave);
            runOctave (block, settings.octave, switches.isEnabled (Stage::octave));
            rumbleCuts[1].process (block.channels, block.count, block.numSamples, bassRumbleCut (settings));
        }
        const auto timer = clock.measure (LoadMeter::envelope);
        envelopeFilter.process (block[0], envelopeKey.data(), block.numSamples, settings.filter);
    }
    else if (switches.isOffered (Stage::drive))
    {
        const auto timer = clock.measure (LoadMeter::drive);
        drive.process (block, switches.isPresent (Stage::drive), switches.isOn (Stage::drive), settings.drive, meters);
    }
}

void PedalSection::runCompressor (const Lanes& block,
                                  const compressor::Settings& settings,
                                  bool on,
                                  ChainMeters& meters) noexcept
{
    const auto ramp = compressorFader.next (on && settings.mix > 0.0, block.numSamples);

    // A lane that joins the others must not listen before it plays.
    if (block.count > compressorsRunning && compressorsRunning > 0 && settings.mix > 0.0)
        compressors[1].startWith (settings.mix);
    compressorsRunning = block.count;

    compressors[0].setTapsWanted (compressorHistoryWanted.load (std::memory_order_relaxed));
    for (int lane = 0; lane < block.count; ++lane)
        compressors[static_cast<std::size_t> (lane)].process (block[lane], block.numSamples, ramp, settings);

    if (const auto* taps = compressors[0].getTaps())
        compressorHistory.push (*taps);
    meters.compReductionDb.store (compressors[0].getGainReductionDb(), std::memory_order_relaxed);
}

void PedalSection::runOctave (const Lanes& block, const octave::Settings& settings, bool on) noexcept
{
    const auto shown = on && octaveFeed.wanted.load (std::memory_order_relaxed);
    if (shown)
        juce::FloatVectorOperations::copy (before.data(), block[0], block.numSamples);

    octave.process (block.channels, block.count, block.numSamples, settings);

    if (shown)
        octaveFeed.write (before.data(), block[0], block.numSamples);
}

} // namespace wrenamp
