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

// Which editions have a stage
inline bool allEditions (const Product&) noexcept
{
    return true;
}
inline bool bassEditions (const Product& product) noexcept
{
    return product.isBass();
}
template <Stage pedal>
bool guitarsWith (const Product& product) noexcept
{
    return ! product.isBass() && std::count (product.pedals.begin(), product.pedals.end(), pedal) > 0;
}
template <Stage pedal>
bool bassesAnd (const Product& product) noexcept
{
    return product.isBass() || guitarsWith<pedal> (product);
}

/** What there is to know of a stage from outside. Its place in the sound and on the faceplate is written out there. */
struct ChainStage
{
    const char* label;
    bool accented;        // in the warm colour
    const char* on;       // its switch; null: always on
    const char* presence; // takes it out of the chain; null: it stays
    bool (*isIn) (const Product&) noexcept;
};

inline constexpr auto chainStages = std::to_array<ChainStage> ({
    { "IN", false, nullptr, nullptr, allEditions },
    { "TUNER", false, ids::tunerOn, nullptr, allEditions },
    { "GATE", false, ids::gateOn, nullptr, allEditions },
    { "COMP", false, ids::compOn, ids::compPresent, bassesAnd<Stage::comp> },
    { "OCTAVE", false, ids::octaveOn, ids::octavePresent, bassesAnd<Stage::octave> },
    { "ENVELOPE", false, ids::filterOn, ids::filterPresent, bassEditions },
    { "DRIVE", false, ids::driveOn, ids::drivePresent, guitarsWith<Stage::drive> },
    { "AMP", true, ids::preampOn, nullptr, allEditions },
    { "CHORUS", false, ids::chorusOn, ids::chorusPresent, bassEditions },
    { "PHASER", false, ids::phaserOn, nullptr, guitarsWith<Stage::phaser> },
    { "DELAY", false, ids::delayOn, ids::delayPresent, allEditions },
    { "REVERB", false, ids::reverbOn, ids::reverbPresent, allEditions },
    { "CAB IR", true, ids::cabOn, nullptr, allEditions },
    { "LIMIT", false, ids::limiterOn, nullptr, allEditions },
    { "OUT", false, nullptr, nullptr, allEditions },
});
static_assert (chainStages.size() == indexOf (Stage::out) + 1);

constexpr const ChainStage& rowOf (Stage stage) noexcept
{
    return chainStages[indexOf (stage)];
}

/** The live switches of all stages, for any thread. A switch that the edition lacks is on. */
class StageSwitches
{
public:
    StageSwitches (const juce::AudioProcessorValueTreeState&, const Product&);

    /** The edition has it. */
    bool isOffered (Stage stage) const noexcept { return offered[indexOf (stage)]; }
    bool isOn (Stage stage) const noexcept { return isAbove (on[indexOf (stage)]); }
    /** The edition has it and the player did not take it out. */
    bool isPresent (Stage stage) const noexcept { return isOffered (stage) && isAbove (present[indexOf (stage)]); }
    bool isEnabled (Stage stage) const noexcept { return isOn (stage) && isPresent (stage); }

private:
    using Value = const std::atomic<float>*;

    static bool isAbove (Value value) noexcept
    {
        return value == nullptr || value->load (std::memory_order_relaxed) > 0.5f;
    }

    std::array<Value, chainStages.size()> on {};
    std::array<Value, chainStages.size()> present {};
    std::array<bool, chainStages.size()> offered {};
};

} // namespace wrenamp
