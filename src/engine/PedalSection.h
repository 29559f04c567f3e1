#pragma once

#include "engine/BassCuts.h"
#include "engine/BlockContext.h"
#include "engine/DriveSection.h"

#include <span>

namespace wrenamp
{

/** The pedals between the instrument and the amplifier, as far as the edition has them: octave, compressor and drive
    for a guitar; compressor, octave and envelope filter for a bass. */
class PedalSection
{
public:
    explicit PedalSection (const Product& productToPlay) : product (productToPlay) {}

    void prepare (double sampleRate, int maximumSamples, const ChainSettings& settings);

    /** Thread-safe. */
    int latencySamples (const StageStates& stages) const noexcept
    {
        return drive.latencySamples (stages.isPresent (Stage::drive));
    }

    /** `lateGate` is the gate's gain curve if the gate mutes after the amplifier, otherwise empty. With it the envelope
        filter ignores what the gate will mute. */
    void process (const AudioBlock& block, std::span<const float> lateGate, const BlockContext& context) noexcept;

    dsp::SweepTrail& getFilterTrail() noexcept { return envelopeFilter.trail; }

private:
    void playGuitar (const AudioBlock& block, const BlockContext& context) noexcept;
    void playBass (const AudioBlock& block, std::span<const float> lateGate, const BlockContext& context) noexcept;
    void runCompressor (const AudioBlock& block, const BlockContext& context) noexcept;
    void runOctave (const AudioBlock& block, const BlockContext& context) noexcept;

    const Product& product;

    std::array<compressor::Compressor, AudioBlock::maxChannels> compressors;
    StageFader compressorFader;
    int compressorsRunning = 0;
    float lastTrimDb = 0.0f; // of the input, in the last block

    octave::Octave octave;
    envfilter::EnvelopeFilter envelopeFilter;
    DriveSection drive;

    std::array<dsp::CutFilter, 2> rumbleCuts; // after the compressor and after the octave of a bass edition
    std::vector<float> octaveInput;           // for the scope of the octave
    std::vector<float> envelopeKey;           // sidechain input of the envelope filter
};

} // namespace wrenamp
