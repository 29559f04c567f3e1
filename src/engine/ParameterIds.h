#pragma once

#include <juce_data_structures/juce_data_structures.h>

/** The identifiers of all parameters. Saved sessions and presets contain them: never rename one. */
namespace wrenamp::ids
{

// Input, tuner, gate, output
inline constexpr auto tunerOn = "tuner_on";
inline constexpr auto tunerMute = "tuner_mute";
inline constexpr auto inTrim = "in_trim";
inline constexpr auto outTrim = "out_trim";
inline constexpr auto outBoost = "out_boost";
inline constexpr auto limiterOn = "limiter_on";
inline constexpr auto limiterCeiling = "limiter_ceiling";
inline constexpr auto gateOn = "gate_on";
inline constexpr auto gateThreshold = "gate_threshold";
inline constexpr auto gatePos = "gate_pos";
inline constexpr auto gateDecay = "gate_decay";
inline constexpr auto stereoMode = "stereo_mode";
inline constexpr auto bypass = "bypass"; // the host's bypass parameter, not in the parameter tree

// Amplifier
inline constexpr auto preampOn = "preamp_on";
inline constexpr auto preampDevice = "preamp_device";
inline constexpr auto preampGain = "preamp_gain";
inline constexpr auto preampBoost = "preamp_boost";
inline constexpr auto preampSmooth = "preamp_smooth";
inline constexpr auto preampSel1 = "preamp_sel1";
inline constexpr auto preampSel2 = "preamp_sel2";
inline constexpr auto packLevelComp = "pack_level_comp";
inline constexpr auto preampEqMode = "preamp_eq_mode";
inline constexpr auto preampEqHpfOn = "preamp_eq_hpf_on";
inline constexpr auto preampEqHpfHz = "preamp_eq_hpf_hz";
inline constexpr auto preampEqHpfSlope = "preamp_eq_hpf_slope";
inline constexpr auto preampEqLpfOn = "preamp_eq_lpf_on";
inline constexpr auto preampEqLpfHz = "preamp_eq_lpf_hz";
inline constexpr auto preampEqLpfSlope = "preamp_eq_lpf_slope";
inline constexpr auto preampEqLoDb = "preamp_eq_lo_db";
inline constexpr auto preampEqLoHz = "preamp_eq_lo_hz";
inline constexpr auto preampEqHiDb = "preamp_eq_hi_db";
inline constexpr auto preampEqHiHz = "preamp_eq_hi_hz";
inline constexpr auto preampEqB3On = "preamp_eq_b3_on";

// Cabinet
inline constexpr auto cabOn = "cab_on";
inline constexpr auto cabHpfOn = "cab_hpf_on";
inline constexpr auto cabHpfHz = "cab_hpf_hz";
inline constexpr auto cabHpfSlope = "cab_hpf_slope";
inline constexpr auto cabLpfOn = "cab_lpf_on";
inline constexpr auto cabLpfHz = "cab_lpf_hz";
inline constexpr auto cabLpfSlope = "cab_lpf_slope";
inline constexpr auto cabTrimOn = "cab_trim_on";
inline constexpr auto cabTrim = "cab_trim";
inline constexpr auto cabPhase = "cab_phase";
inline constexpr auto cabIr = "cab_ir";

// Delay and reverb
inline constexpr auto delayOn = "delay_on";
inline constexpr auto delaySync = "delay_sync";
inline constexpr auto delayHostTempo = "delay_host_tempo";
inline constexpr auto delayDiv = "delay_div";
inline constexpr auto delayBpm = "delay_bpm";
inline constexpr auto delayTimeMs = "delay_time_ms";
inline constexpr auto delayRepeats = "delay_repeats";
inline constexpr auto delayDark = "delay_dark";
inline constexpr auto delayOffset = "delay_offset";
inline constexpr auto delayMix = "delay_mix";
inline constexpr auto delayPlace = "delay_place";
inline constexpr auto reverbOn = "reverb_on";
inline constexpr auto reverbType = "reverb_type";
inline constexpr auto reverbMix = "reverb_mix";
inline constexpr auto reverbDecay = "reverb_decay";
inline constexpr auto reverbPredelay = "reverb_predelay";
inline constexpr auto reverbHpfHz = "reverb_hpf_hz";
inline constexpr auto reverbPlace = "reverb_place";

// Compressor and drive
inline constexpr auto compOn = "comp_on";
inline constexpr auto compPresent = "comp_present";
inline constexpr auto comp = "comp";
inline constexpr auto compAttack = "comp_attack";
inline constexpr auto compRelease = "comp_release";
inline constexpr auto compCharacter = "comp_character";
inline constexpr auto compThreshold = "comp_threshold";
inline constexpr auto compRatio = "comp_ratio";
inline constexpr auto driveOn = "drive_on";
inline constexpr auto drivePresent = "drive_present";
inline constexpr auto driveGain = "drive_gain";
inline constexpr auto driveTone = "drive_tone";
inline constexpr auto driveVolume = "drive_volume";

// Parameters of other editions. A missing switch counts as on: Product::extraStages says which stages there are.
inline constexpr auto octaveOn = "octave_on";
inline constexpr auto octavePresent = "octave_present";
inline constexpr auto octave = "octave";
inline constexpr auto octaveToneHz = "octave_tone_hz";
inline constexpr auto phaserOn = "phaser_on";
inline constexpr auto phaserMix = "phaser_mix";
inline constexpr auto phaserRate = "phaser_rate";
inline constexpr auto phaserDepth = "phaser_depth";
inline constexpr auto phaserFeedback = "phaser_feedback";
inline constexpr auto phaserStages = "phaser_stages";
inline constexpr auto phaserPlace = "phaser_place";
inline constexpr auto chorusOn = "chorus_on";
inline constexpr auto chorusPresent = "chorus_present";
inline constexpr auto chorus = "chorus";
inline constexpr auto chorusRateHz = "chorus_rate_hz";
inline constexpr auto chorusCrossoverHz = "chorus_crossover_hz";
inline constexpr auto filterOn = "filter_on";
inline constexpr auto filterPresent = "filter_present";
inline constexpr auto filter = "filter";
inline constexpr auto filterMode = "filter_mode";
inline constexpr auto filterDirection = "filter_direction";
inline constexpr auto filterRange = "filter_range";
inline constexpr auto filterResonance = "filter_resonance";
inline constexpr auto filterReleaseMs = "filter_release_ms";
inline constexpr auto filterKeepLows = "filter_keep_lows";
inline constexpr auto filterKeepHz = "filter_keep_hz";
inline constexpr auto delayPresent = "delay_present";
inline constexpr auto reverbPresent = "reverb_present";
inline constexpr auto ampBlendHz = "amp_blend_hz";
inline constexpr auto ampBlendWet = "amp_blend_wet";
inline constexpr auto ampBlendInvert = "amp_blend_invert";
inline constexpr auto bassHpf = "bass_hpf";
inline constexpr auto bassHpfOn = "bass_hpf_on";
inline constexpr auto bassHpfHz4 = "bass_hpf_hz_4";
inline constexpr auto bassHpfHz5 = "bass_hpf_hz_5";
inline constexpr auto bassLpf = "bass_lpf";
inline constexpr auto bassLpfOn = "bass_lpf_on";
inline constexpr auto bassLpfHzFingers = "bass_lpf_hz_fingers";
inline constexpr auto bassLpfHzSlap = "bass_lpf_hz_slap";
inline constexpr auto cabMix = "cab_mix";

} // namespace wrenamp::ids

namespace wrenamp
{

inline constexpr int eqBandCount = 3;
inline constexpr int dialCount = 6;
inline constexpr int selectorCount = 2;

/** The highest value of the device parameter. All devices from this index on share it, and the device's name in the
    state tells them apart. */
inline constexpr int maxDeviceParameter = 127;
inline constexpr int deviceParameterFor (int index)
{
    return index < maxDeviceParameter ? index : maxDeviceParameter;
}

// The numbered parameters count from 1, the arguments from 0.
inline juce::String bandDbId (int band)
{
    return "preamp_eq_b" + juce::String (band + 1) + "_db";
}

inline juce::String bandHzId (int band)
{
    return "preamp_eq_b" + juce::String (band + 1) + "_hz";
}

inline juce::String bandQId (int band)
{
    return "preamp_eq_b" + juce::String (band + 1) + "_q";
}

/** The position of one of the device's dials, 0 to 1. */
inline juce::String dialId (int dial)
{
    return "preamp_meas" + juce::String (dial + 1);
}

/** The choice of one of the device's selectors. */
inline juce::String selectorId (int selector)
{
    return selector == 0 ? ids::preampSel1 : ids::preampSel2;
}

} // namespace wrenamp

/** Properties that the state tree stores beside the parameters. */
namespace wrenamp::properties
{

inline const juce::Identifier deviceName { "preamp_device_dev" };
/** Tells devices of the same name apart. */
inline const juce::Identifier deviceIdentity { "preamp_device_id" };
/** The view that the amplifier panel shows, and its settings for each device. Write both inside Workspace::amend(). */
inline const juce::Identifier ampView { "preamp_viz" };
inline const juce::Identifier ampChannels { "AmpChannels" };
/** Order in which the devices in AmpChannels were last used: the highest number is the latest. */
inline const juce::Identifier channelTurn { "turn" };
/** The factory response of new sessions in the program version that wrote the tree. */
inline const juce::Identifier cabOpening { "cab_opening" };
/** The user's own impulse response: its key in the UserIrStore, its name, and the file or design that it came from. */
inline const juce::Identifier cabIrUser { "cab_ir_user" };
inline const juce::Identifier cabIrName { "cab_ir_name" };
inline const juce::Identifier cabIrFrom { "cab_ir_from" };

/** The name of a dial's current position. */
inline juce::Identifier dialPosition (int dial)
{
    return dialId (dial) + "_pos";
}

} // namespace wrenamp::properties
