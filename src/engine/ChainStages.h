#pragma once

#include "engine/LoadMeter.h"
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

// Which editions have a stage
inline bool allEditions (const Product&) noexcept
{
    return true;
}
inline bool bassEditions (const Product& product) noexcept
{
    return product.isBass();
}
template <bool Product::*pedal>
bool guitarsWith (const Product& product) noexcept
{
    return ! product.isBass() && product.*pedal;
}
template <bool Product::*pedal>
bool bassesAnd (const Product& product) noexcept
{
    return product.isBass() || product.*pedal;
}

/** What there is to know of a stage from outside. Its place in the sound and on the faceplate is written out there. */
struct ChainStage
{
    const char* label;
    bool accented;        // in the warm colour
    LoadMeter::Slot load; // slotCount: it takes no time of its own
    const char* on;       // its switch; null: always on
    const char* presence; // takes it out of the chain; null: it stays
    bool (*isIn) (const Product&) noexcept;
};

inline constexpr std::array<ChainStage, 15> chainStages { {
    { "IN", false, LoadMeter::slotCount, nullptr, nullptr, allEditions },
    { "TUNER", false, LoadMeter::tuner, ids::tunerOn, nullptr, allEditions },
    { "GATE", false, LoadMeter::gate, ids::gateOn, nullptr, allEditions },
    { "COMP", false, LoadMeter::comp, ids::compOn, ids::compPresent, bassesAnd<&Product::hasCompressor> },
    { "OCTAVE", false, LoadMeter::octave, ids::octaveOn, ids::octavePresent, bassesAnd<&Product::hasOctave> },
    { "ENVELOPE", false, LoadMeter::envelope, ids::filterOn, ids::filterPresent, bassEditions },
    { "DRIVE", false, LoadMeter::drive, ids::driveOn, ids::drivePresent, guitarsWith<&Product::hasDrive> },
    { "AMP", true, LoadMeter::amp, ids::preampOn, nullptr, allEditions },
    { "CHORUS", false, LoadMeter::chorus, ids::chorusOn, ids::chorusPresent, bassEditions },
    { "PHASER", false, LoadMeter::phaser, ids::phaserOn, nullptr, guitarsWith<&Product::hasPhaser> },
    { "DELAY", false, LoadMeter::delay, ids::delayOn, ids::delayPresent, allEditions },
    { "REVERB", false, LoadMeter::reverb, ids::reverbOn, ids::reverbPresent, allEditions },
    { "CAB IR", true, LoadMeter::cab, ids::cabOn, nullptr, allEditions },
    { "LIMIT", false, LoadMeter::limit, ids::limiterOn, nullptr, allEditions },
    { "OUT", false, LoadMeter::out, nullptr, nullptr, allEditions },
} };

constexpr const ChainStage& rowOf (Stage stage) noexcept
{
    return chainStages[static_cast<std::size_t> (stage)];
}

/** The live switches of all stages, for any thread. A switch that the edition lacks is on. */
class StageSwitches
{
public:
    StageSwitches (const juce::AudioProcessorValueTreeState&, const Product&);

    /** The edition has it. */
    bool isOffered (Stage stage) const noexcept { return offered[static_cast<std::size_t> (stage)]; }
    bool isOn (Stage stage) const noexcept { return isAbove (on[static_cast<std::size_t> (stage)]); }
    /** The edition has it and the player did not take it out. */
    bool isPresent (Stage stage) const noexcept
    {
        return isOffered (stage) && isAbove (present[static_cast<std::size_t> (stage)]);
    }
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
