#pragma once

#include "engine/ParameterIds.h"
#include "engine/Product.h"

#include <array>
#include <atomic>

namespace wrenamp
{

/** The stages of the chain, in the order that the interface shows them. */
enum class Stage
{
    in,
    tuner,
    gate,
    comp,
    octave,
    envelope,
    drive,
    amp,
    chorus,
    phaser,
    delay,
    reverb,
    cabIr,
    limit,
    out
};

struct ChainStage
{
    const char* label;
    bool accented;                 // in the warm colour
    const char* onParameter;       // null: always on
    const char* presenceParameter; // null: every chain has the stage
};

inline constexpr std::array<ChainStage, 15> chainStages { {
    { "IN", false, nullptr, nullptr },
    { "TUNER", false, ids::tunerOn, nullptr },
    { "GATE", false, ids::gateOn, nullptr },
    { "COMP", false, ids::compOn, ids::compPresent },
    { "OCTAVE", false, ids::octaveOn, ids::octavePresent },
    { "ENVELOPE", false, ids::filterOn, ids::filterPresent },
    { "DRIVE", false, ids::driveOn, ids::drivePresent },
    { "AMP", true, ids::preampOn, nullptr },
    { "CHORUS", false, ids::chorusOn, ids::chorusPresent },
    { "PHASER", false, ids::phaserOn, nullptr },
    { "DELAY", false, ids::delayOn, ids::delayPresent },
    { "REVERB", false, ids::reverbOn, ids::reverbPresent },
    { "CAB IR", true, ids::cabOn, nullptr },
    { "LIMIT", false, ids::limiterOn, nullptr },
    { "OUT", false, nullptr, nullptr },
} };

/** The live switches of all stages, for any thread. A switch that the edition lacks is on. */
class StageSwitches
{
public:
    StageSwitches (const juce::AudioProcessorValueTreeState&, const Product&);

    bool isOn (Stage stage) const noexcept { return isAbove (on[static_cast<std::size_t> (stage)]); }
    bool isPresent (Stage stage) const noexcept { return isAbove (present[static_cast<std::size_t> (stage)]); }
    bool isEnabled (Stage stage) const noexcept { return isOn (stage) && isPresent (stage); }

private:
    using Value = const std::atomic<float>*;

    static bool isAbove (Value value) noexcept
    {
        return value == nullptr || value->load (std::memory_order_relaxed) > 0.5f;
    }

    std::array<Value, chainStages.size()> on {};
    std::array<Value, chainStages.size()> present {};
};

} // namespace wrenamp
