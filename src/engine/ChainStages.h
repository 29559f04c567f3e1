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

/** Its place in whatever has one for each stage. */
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

/** What there is to know of a stage from outside. Its place in the sound and on the faceplate is written out there. */
struct ChainStage
{
    Stage stage;
    const char* label;
    const char* on;       // its switch; null: always on
    const char* presence; // takes it out of the chain; null: it stays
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

/** The switches of all stages at one moment. One that the edition lacks is on. */
struct StageStates
{
    /** The edition has it. */
    bool isOffered (Stage stage) const noexcept { return offered[indexOf (stage)]; }
    bool isOn (Stage stage) const noexcept { return on[indexOf (stage)]; }
    /** The edition has it and the player did not take it out. */
    bool isPresent (Stage stage) const noexcept { return present[indexOf (stage)]; }
    bool isEnabled (Stage stage) const noexcept { return isOn (stage) && isPresent (stage); }

    std::array<bool, chainStages.size()> offered {}, on {}, present {};
};

/** The live switches, for any thread. */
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
