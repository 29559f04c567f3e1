#include "engine/ChainSettings.h"

#include <algorithm>
#include <variant>

namespace wrenamp
{
namespace
{

/** Which parameter fills which field: numbers as they are, choices rounded, switches compared with one half. */
struct Source
{
    const char* id;
    std::variant<float ChainSettings::*, int ChainSettings::*, bool ChainSettings::*> field;
};

constexpr std::array sources {
    Source { ids::stereoMode, &ChainSettings::stereoMode },
    Source { ids::inTrim, &ChainSettings::inTrimDb },
    Source { ids::outTrim, &ChainSettings::outTrimDb },
    Source { ids::tunerMute, &ChainSettings::tunerMutes },
    Source { ids::limiterCeiling, &ChainSettings::limiterCeilingDb },
    Source { ids::packLevelComp, &ChainSettings::levelsCaptures },
    Source { ids::preampBoost, &ChainSettings::boosted },
    Source { ids::preampSel1, &ChainSettings::selector1On },
    Source { ids::preampSel2, &ChainSettings::selector2On },
    Source { ids::outBoost, &ChainSettings::boostDb },
    Source { ids::gateThreshold, &ChainSettings::gateThresholdDb },
    Source { ids::gatePos, &ChainSettings::gateAtEnd },
    Source { ids::gateDecay, &ChainSettings::gateDecayFast },
    Source { ids::comp, &ChainSettings::comp },
    Source { ids::compThreshold, &ChainSettings::compThresholdDb },
    Source { ids::compRatio, &ChainSettings::compRatio },
    Source { ids::compAttack, &ChainSettings::compAttack },
    Source { ids::compRelease, &ChainSettings::compRelease },
    Source { ids::compCharacter, &ChainSettings::compCharacter },
    Source { ids::octave, &ChainSettings::octave },
    Source { ids::octaveToneHz, &ChainSettings::octaveToneHz },
    Source { ids::filter, &ChainSettings::filter },
    Source { ids::filterMode, &ChainSettings::filterMode },
    Source { ids::filterDirection, &ChainSettings::filterDirection },
    Source { ids::filterResonance, &ChainSettings::filterResonance },
    Source { ids::filterRange, &ChainSettings::filterRange },
    Source { ids::filterKeepLows, &ChainSettings::filterKeepLows },
    Source { ids::filterKeepHz, &ChainSettings::filterKeepHz },
    Source { ids::filterReleaseMs, &ChainSettings::filterReleaseMs },
    Source { ids::chorus, &ChainSettings::chorus },
    Source { ids::chorusRateHz, &ChainSettings::chorusRateHz },
    Source { ids::chorusCrossoverHz, &ChainSettings::chorusCrossoverHz },
    Source { ids::driveGain, &ChainSettings::driveGain },
    Source { ids::driveTone, &ChainSettings::driveTone },
    Source { ids::driveVolume, &ChainSettings::driveVolumeDb },
    Source { ids::phaserPlace, &ChainSettings::phaserAfterCab },
    Source { ids::phaserMix, &ChainSettings::phaserMix },
    Source { ids::phaserRate, &ChainSettings::phaserRateHz },
    Source { ids::phaserDepth, &ChainSettings::phaserDepth },
    Source { ids::phaserFeedback, &ChainSettings::phaserFeedback },
    Source { ids::phaserStages, &ChainSettings::phaserSixStages },
    Source { ids::delayPlace, &ChainSettings::delayAfterCab },
    Source { ids::delaySync, &ChainSettings::delaySync },
    Source { ids::delayHostTempo, &ChainSettings::delayHostTempo },
    Source { ids::delayDiv, &ChainSettings::delayDivision },
    Source { ids::delayBpm, &ChainSettings::delayBpm },
    Source { ids::delayTimeMs, &ChainSettings::delayTimeMs },
    Source { ids::delayRepeats, &ChainSettings::delayRepeats },
    Source { ids::delayDark, &ChainSettings::delayDark },
    Source { ids::delayOffset, &ChainSettings::delayOffsetMs },
    Source { ids::delayMix, &ChainSettings::delayMix },
    Source { ids::reverbPlace, &ChainSettings::reverbAfterCab },
    Source { ids::reverbType, &ChainSettings::reverbType },
    Source { ids::reverbMix, &ChainSettings::reverbMix },
    Source { ids::reverbDecay, &ChainSettings::reverbDecay },
    Source { ids::reverbPredelay, &ChainSettings::reverbPredelayMs },
    Source { ids::reverbHpfHz, &ChainSettings::reverbLowCutHz },
    Source { ids::cabMix, &ChainSettings::cabMix },
    Source { ids::bassHpfOn, &ChainSettings::bassHpfOn },
    Source { ids::bassHpf, &ChainSettings::bassHpf },
    Source { ids::bassHpfHz4, &ChainSettings::bassHpfHz4 },
    Source { ids::bassHpfHz5, &ChainSettings::bassHpfHz5 },
    Source { ids::bassLpfOn, &ChainSettings::bassLpfOn },
    Source { ids::bassLpf, &ChainSettings::bassLpf },
    Source { ids::bassLpfHzFingers, &ChainSettings::bassLpfHzFingers },
    Source { ids::bassLpfHzSlap, &ChainSettings::bassLpfHzSlap },
};

void assign (float& field, float value) noexcept
{
    field = value;
}

void assign (int& field, float value) noexcept
{
    field = juce::roundToInt (value);
}

void assign (bool& field, float value) noexcept
{
    field = value > 0.5f;
}

} // namespace

ChainSettingsReader::ChainSettingsReader (const juce::AudioProcessorValueTreeState& parameters, const Product& product)
    : switches (parameters, product),
      hasCompressor (product.isBass() || product.hasCompressor),
      hasOctave (product.isBass() || product.hasOctave),
      hasPhaser (! product.isBass() && product.hasPhaser && parameters.getParameter (ids::phaserMix) != nullptr)
{
    static_assert (sources.size() == sourceCount);
    std::transform (sources.begin(),
                    sources.end(),
                    values.begin(),
                    [&] (const Source& source) { return parameters.getRawParameterValue (source.id); });
}

ChainSettings ChainSettingsReader::read (double hostBpm) const noexcept
{
    ChainSettings settings;

    // Without their parameters these are off; everything else keeps its default.
    settings.comp = 0.0f;
    settings.bassHpfOn = false;

    for (std::size_t i = 0; i < values.size(); ++i)
        if (values[i] != nullptr)
            std::visit ([&] (auto field) { assign (settings.*field, values[i]->load (std::memory_order_relaxed)); },
                        sources[i].field);

    settings.gateEnabled = switches.isEnabled (Stage::gate);
    settings.compEnabled = hasCompressor && switches.isEnabled (Stage::comp);
    settings.octaveEnabled = hasOctave && switches.isEnabled (Stage::octave);
    settings.filterEnabled = switches.isEnabled (Stage::envelope);
    settings.chorusEnabled = switches.isEnabled (Stage::chorus);
    settings.phaserEnabled = hasPhaser && switches.isEnabled (Stage::phaser);
    settings.delayPresent = switches.isPresent (Stage::delay);
    settings.delayEnabled = switches.isEnabled (Stage::delay);
    settings.reverbPresent = switches.isPresent (Stage::reverb);
    settings.reverbEnabled = switches.isEnabled (Stage::reverb);
    settings.cabEnabled = switches.isEnabled (Stage::cabIr);
    settings.hostBpm = hostBpm;
    return settings;
}

} // namespace wrenamp
