#pragma once

#include "engine/BassCuts.h"
#include "engine/ChainTurn.h"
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

    /** Any thread. */
    int latencySamples (const StageStates& stages) const noexcept
    {
        return drive.latencySamples (stages.isPresent (Stage::drive));
    }

    /** `lateGate` is the gate's gain where that is only heard behind the amplifier: the envelope filter must not follow
        what nobody will hear. */
    void process (const Lanes& block, std::span<const float> lateGate, const ChainTurn& turn) noexcept;

    dsp::SweepTrail& getFilterTrail() noexcept { return envelopeFilter.trail; }

private:
    void playGuitar (const Lanes& block, const ChainTurn& turn) noexcept;
    void playBass (const Lanes& block, std::span<const float> lateGate, const ChainTurn& turn) noexcept;
    void runCompressor (const Lanes& block, const ChainTurn& turn) noexcept;
    void runOctave (const Lanes& block, const ChainTurn& turn) noexcept;

    const Product& product;

    std::array<compressor::Compressor, Lanes::most> compressors;
    StageFader compressorFader;
    int compressorsRunning = 0;
    float lastTrimDb = 0.0f; // of the input, in the last block

    octave::Octave octave;
    envfilter::EnvelopeFilter envelopeFilter;
    DriveSection drive;

    std::array<dsp::CutFilter, 2> rumbleCuts; // behind the compressor and behind the octave of a bass
    std::vector<float> before;                // the octave added its voice, for its picture
    std::vector<float> envelopeKey;
};

} // namespace wrenamp
