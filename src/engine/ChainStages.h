#pragma once

#include "engine/ParameterIds.h"
#include "engine/Product.h"

#include <algorithm>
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

/** Index of a stage in arrays that have one element for each stage. */
constexpr std::size_t indexOf (Stage stage) noexcept
{
    return static_cast<std::size_t> (stage);
}

/** Which editions have a stage. */
enum class Editions
{
    all,
    some // those that name it in Product::extraStages
};

/** Static description of a stage. Its place in the signal path is defined in SignalChain::process(), its place on the
    faceplate by the interface. */
struct ChainStage
{
    Stage stage;
    const char* label;
    const char* on;       // parameter of its switch; null: always on
    const char* presence; // parameter that puts it into the chain; null: always there
    Editions editions;

    bool isIn (const Product& product) const noexcept
    {
        const auto& extras = product.extraStages;
        return editions == Editions::all || std::find (extras.begin(), extras.end(), stage) != extras.end();
    }
};

inline constexpr auto chainStages = std::to_array<ChainStage> ({
    { Stage::in, "IN", nullptr, nullptr, Editions::all },
    { Stage::tuner, "TUNER", ids::tunerOn, nullptr, Editions::all },
    { Stage::gate, "GATE", ids::gateOn, nullptr, Editions::all },
    { Stage::comp, "COMP", ids::compOn, ids::compPresent, Editions::some },
    { Stage::octave, "OCTAVE", ids::octaveOn, ids::octavePresent, Editions::some },
    { Stage::envelope, "ENVELOPE", ids::filterOn, ids::filterPresent, Editions::some },
    { Stage::drive, "DRIVE", ids::driveOn, ids::drivePresent, Editions::some },
    { Stage::amp, "AMP", ids::preampOn, nullptr, Editions::all },
    { Stage::chorus, "CHORUS", ids::chorusOn, ids::chorusPresent, Editions::some },
    { Stage::phaser, "PHASER", ids::phaserOn, nullptr, Editions::some },
    { Stage::delay, "DELAY", ids::delayOn, ids::delayPresent, Editions::all },
    { Stage::reverb, "REVERB", ids::reverbOn, ids::reverbPresent, Editions::all },
    { Stage::cabIr, "CAB IR", ids::cabOn, nullptr, Editions::all },
    { Stage::limit, "LIMIT", ids::limiterOn, nullptr, Editions::all },
    { Stage::out, "OUT", nullptr, nullptr, Editions::all },
});

static_assert (
    []
    {
        for (std::size_t i = 0; i < chainStages.size(); ++i)
            if (indexOf (chainStages[i].stage) != i)
                return false;
        return chainStages.size() == indexOf (Stage::out) + 1;
    }(),
    "chainStages needs one row for each Stage, in the same order");

constexpr const ChainStage& rowOf (Stage stage) noexcept
{
    return chainStages[indexOf (stage)];
}

/** Snapshot of the switches of all stages. A switch that the edition lacks counts as on. */
struct StageStates
{
    /** True when the edition has the stage. */
    bool isOffered (Stage stage) const noexcept { return offered[indexOf (stage)]; }
    bool isOn (Stage stage) const noexcept { return on[indexOf (stage)]; }
    /** True when the edition has the stage and the player has not taken it out of the chain. */
    bool isPresent (Stage stage) const noexcept { return present[indexOf (stage)]; }
    bool isEnabled (Stage stage) const noexcept { return isOn (stage) && isPresent (stage); }

    std::array<bool, chainStages.size()> offered {}, on {}, present {};
};

/** Reads the live switches of all stages. Thread-safe. */
class StageSwitches
{
public:
    StageSwitches (const juce::AudioProcessorValueTreeState&, const Product&);

    StageStates read() const noexcept;

private:
    using Value = const std::atomic<float>*;

    std::array<bool, chainStages.size()> offered {};
    std::array<Value, chainStages.size()> on {}, present {};
};

} // namespace wrenamp
