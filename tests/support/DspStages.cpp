#include "support/DspStages.h"

#include "dsp/Compressor.h"
#include "dsp/Drive.h"
#include "dsp/Limiter.h"
#include "dsp/NoiseGate.h"

#include <array>
#include <memory>
#include <stdexcept>

namespace wrenamp::test
{

namespace
{
constexpr auto rate = PlayableStage::sampleRate;
constexpr auto block = PlayableStage::largestBlock;

void require (bool prepared)
{
    if (! prepared)
        throw std::runtime_error ("a stage could not be prepared");
}

PlayableStage noiseGate()
{
    const auto gate = std::make_shared<gate::NoiseGate>();
    require (gate->prepare (rate, 2, block, true));
    const auto process = [gate] (float* const* channels, int numSamples)
    {
        gate->process (channels, 2, numSamples, true, -50.0f);
        const auto gains = gate->getGainCurve();
        for (int channel = 0; channel < 2; ++channel)
            for (size_t i = 0; i < gains.size(); ++i)
                channels[channel][i] *= gains[i];
    };
    return { process, [gate] { gate->reset(); } };
}

template <compressor::Character character>
PlayableStage compressorOf()
{
    const auto pair = std::make_shared<std::array<compressor::Compressor, 2>>();
    for (auto& channel : *pair)
        require (channel.prepare (rate, block));
    const auto process = [pair] (float* const* channels, int numSamples)
    {
        for (size_t channel = 0; channel < 2; ++channel)
            (*pair)[channel].process (channels[channel], numSamples, {}, { .mix = 1.0, .character = character });
    };
    return { process,
             [pair]
             {
                 for (auto& channel : *pair)
                     channel.reset();
             } };
}

PlayableStage drive()
{
    const auto pair = std::make_shared<std::array<drive::Drive, 2>>();
    for (auto& channel : *pair)
        require (channel.prepare (rate));
    const auto process = [pair] (float* const* channels, int numSamples)
    {
        for (size_t channel = 0; channel < 2; ++channel)
            (*pair)[channel].process (channels[channel], numSamples, { .gain = 6.0, .tone = 7.0 });
    };
    return { process,
             [pair]
             {
                 for (auto& channel : *pair)
                     channel.reset();
             } };
}

PlayableStage limiter()
{
    const auto stage = std::make_shared<limiter::Limiter>();
    stage->configure ({ .thresholdDb = -12.0, .releaseMs = 60.0 });
    require (stage->prepare (rate, 2, block));
    return { [stage] (float* const* channels, int numSamples) { stage->process (channels, 2, numSamples); },
             [stage] { stage->reset(); } };
}

constexpr StageRow rows[] = {
    { "NoiseGate", noiseGate },
    { "CompressorSmooth", compressorOf<compressor::Character::smooth> },
    { "CompressorOpto", compressorOf<compressor::Character::opto> },
    { "CompressorFet", compressorOf<compressor::Character::fet> },
    { "CompressorSquash", compressorOf<compressor::Character::squash> },
    { "Drive", drive },
    { "Limiter", limiter },
};
} // namespace

std::span<const StageRow> dspStages()
{
    return rows;
}

} // namespace wrenamp::test
