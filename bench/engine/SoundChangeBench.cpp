#include "ThreadTime.h"
#include "capture/CapturedBlock.h"
#include "engine/Editions.h"
#include "engine/PreparedAmp.h"
#include "platform/DataFolders.h"
#include "support/TestSignals.h"

#include <benchmark/benchmark.h>

#include <algorithm>

namespace
{

using namespace wrenamp;

constexpr std::size_t numChanges = 1000;
constexpr std::ptrdiff_t blocksPerChange = 16; // from the one in which the settings change

/** Returns a state with all stages on, one of the factory cabinets, and random controls. Its amplifier is one of the
    factory amplifiers with an even or odd index. */
juce::ValueTree randomSound (const AmpProcessor& amp, bool hasOddAmplifier, std::minstd_rand& random)
{
    auto state = amp.parameters.state.createCopy();
    std::uniform_real_distribution<float> position;
    for (auto* parameter : amp.getParameters())
    {
        const auto& ranged = dynamic_cast<const juce::RangedAudioParameter&> (*parameter);
        const auto id = ranged.getParameterID();
        if (id == ids::tunerMute || id == ids::stereoMode)
            continue;

        const auto isSwitch = id.endsWith ("_on") || id.endsWith ("_present");
        const auto value = ranged.convertFrom0to1 (isSwitch ? 1.0f : position (random));
        state.getChildWithProperty ("id", id).setProperty ("value", value, nullptr);
    }
    const auto& devices = amp.captures.devices;
    const auto numPairs = static_cast<unsigned> (devices.size() / 2);
    const auto device = static_cast<int> (random() % numPairs) * 2 + (hasOddAmplifier ? 1 : 0);
    state.getChildWithProperty ("id", ids::preampDevice).setProperty ("value", device, nullptr);
    state.setProperty (properties::deviceName, juce::String (devices[device].nameOrAlias()), nullptr);
    for (const auto& property : { properties::deviceIdentity, properties::cabIrUser }) // of the previous sound
        state.removeProperty (property, nullptr);
    return state;
}

/** Changes between random sounds and measures the first blocks of 32 samples. Each result is the time of the slowest
    block after a change, in percent of the duration of a block. */
void changeOfSound (benchmark::State& state)
{
    constexpr auto blockSize = 32;
    const auto sampleRate = static_cast<double> (state.range (0));
    platform::useFactoryFolder (juce::File (juce::CharPointer_UTF8 (WREN_FACTORY)));
    bench::PreparedAmp amp ({}, editions::guitarWithAllPedals());
    amp.set (ids::stereoMode, 2.0f); // one amplifier with stereo effects
    amp.amp->prepareToPlay (sampleRate, blockSize);

    const auto sound = test::plucked (blockSize * static_cast<int> (sampleRate / blockSize), 110.0, sampleRate);
    std::size_t position = 0;
    const auto playNext = [&]
    {
        std::array<float, blockSize> left, right;
        float* const channels[] = { left.data(), right.data() };
        for (auto* channel : channels)
            std::copy_n (sound.data() + position, blockSize, channel);
        position = (position + blockSize) % sound.size();
        return 100.0 * bench::secondsOf ([&] { amp.process (channels, blockSize); }) * sampleRate / blockSize;
    };

    // The same changes are played three times, and the shortest time of each block counts. Other programs cause the
    // longer times.
    const auto blocksPerTick = static_cast<int> (sampleRate / blockSize / 30.0);
    std::vector<double> blocks (numChanges * blocksPerChange, 1.0e9);
    auto block = blocks.begin();
    std::minstd_rand random;
    auto isOdd = false;
    for ([[maybe_unused]] auto _ : state)
    {
        isOdd = ! isOdd; // another amplifier each time
        amp.amp->workspace.applyTree (0, randomSound (*amp.amp, isOdd, random), {});
        const auto first = block;
        const auto end = first + blocksPerChange;
        for (int i = 0; block != end || i % blocksPerTick != 0; ++i)
        {
            if (i % blocksPerTick == 0)
            {
                amp.amp->tick();
                if (! dispatchMessagesUntil ([&] { return amp.amp->isIdle(); }) || i > 100 * blocksPerTick)
                    return state.SkipWithError ("the sound does not change");
            }
            const auto oldMix = amp.amp->captures.rig.getMix();
            const auto time = playNext();
            const auto isNextCapture = std::abs (amp.amp->captures.rig.getMix() - oldMix) > 0.5f;
            if (block != end && (isNextCapture || block != first))
            {
                *block = std::min (*block, time);
                ++block;
            }
        }
        if (block == blocks.end())
        {
            block = blocks.begin();
            random.seed();
        }
    }
    platform::useFactoryFolder (juce::File ("/none/Factory"));

    std::vector<double> slowest;
    for (auto first = blocks.begin(); first != blocks.end(); first += blocksPerChange)
        slowest.push_back (*std::max_element (first, first + blocksPerChange));
    std::sort (slowest.begin(), slowest.end());
    state.counters["median_%"] = slowest[numChanges / 2];
    state.counters["99th_%"] = slowest[numChanges * 99 / 100];
    state.counters["worst_%"] = slowest.back();
}
BENCHMARK (changeOfSound)->Name ("Engine/changeOfSound")->Arg (96000)->Arg (192000)->Iterations (3 * numChanges);

} // namespace
