#include "cabir/Cab.h"
#include "cabir/Maths.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <random>

namespace cabir::synth
{

namespace
{

/** The number that the text begins with, 0 when it begins with none. */
double numberIn (std::string_view text)
{
    text.remove_prefix (std::min (text.find_first_not_of (" \t\r\n\v\f"), text.size()));
    const auto negative = text.starts_with ('-');
    if (negative || text.starts_with ('+'))
        text.remove_prefix (1);
    if (text.find_first_of ("0123456789.") != 0) // words such as "inf" are no numbers here
        return 0.0;

    double number = 0.0;
    std::from_chars (text.data(), text.data() + text.size(), number);
    return negative ? -number : number;
}

std::string_view valueOf (const Keys& keys, std::string_view key)
{
    const auto found = keys.find (key);
    return found == keys.end() ? std::string_view() : std::string_view (found->second);
}

/** A key's list of numbers, as long as the reader needs it; the fallback takes the place of missing ones. */
std::vector<double> numbersOr (const Keys& keys, std::string_view key, std::vector<double> fallback)
{
    const auto numbers = readNumbers (valueOf (keys, key));
    std::copy_n (numbers.begin(), std::min (numbers.size(), fallback.size()), fallback.begin());
    return fallback;
}

/** As above for keys that count only when they are complete. */
std::optional<std::vector<double>> completeNumbers (const Keys& keys, std::string_view key, std::size_t atLeast)
{
    auto numbers = readNumbers (valueOf (keys, key));
    if (numbers.size() < atLeast)
        return {};
    return numbers;
}

void readBox (const Keys& keys, Cab& cab)
{
    const auto baffle = numbersOr (keys, "baffle", { 0.6, 0.6, 0.4 });
    cab.baffleWidthM = baffle[0];
    cab.baffleHeightM = baffle[1];
    cab.baffleDepthM = baffle[2];

    const auto alignment = valueOf (keys, "alignment");
    cab.ported = alignment == "ported";
    cab.half = alignment == "half";
    cab.open = alignment == "open" || cab.half;
    cab.openBackLowpassHz = readNumber (keys, "open_back_lowpass_hz", cab.openBackLowpassHz);
    cab.openBackLoss = readNumber (keys, "open_back_loss", cab.openBackLoss);
    cab.halfBackClosedFraction = readNumber (keys, "half_back_closed_fraction", cab.halfBackClosedFraction);
    cab.halfBackQ = readNumber (keys, "half_back_Q", cab.halfBackQ);
    cab.openBackFullBelowStep = readNumber (keys, "open_back_full_below_step", 0.0) > 0.0;
    cab.backWallM = readNumber (keys, "back_wall_m", cab.backWallM);
    cab.backWallReflection = readNumber (keys, "back_wall_reflection", cab.backWallReflection);
    cab.openBackCavityShare = readNumber (keys, "open_back_cavity_share", cab.openBackCavityShare);
    cab.boxQ = readNumber (keys, "box_q_factor", cab.boxQ);
    cab.openQ = readNumber (keys, "open_q_factor", cab.openQ);

    if (const auto echo = completeNumbers (keys, "box_echo", 3))
    {
        cab.echoGain = (*echo)[0];
        cab.echoLowHz = (*echo)[1];
        cab.echoHighHz = (*echo)[2];
        const auto order = echo->size() > 3 ? (*echo)[3] : 3.0;
        cab.echoOrder = order >= 7.0 ? 7 : order >= 2.0 ? 3 : 1;
    }

    cab.fbHz = readNumber (keys, "fb_hz", cab.fbHz);
    cab.portLossQ = readNumber (keys, "port_loss_Q", cab.portLossQ);
    cab.portRear = valueOf (keys, "port_face") == "rear";
    if (const auto ports = readPairs (keys, "equivalent_port_xy"); ! ports.empty())
    {
        cab.equivalentPortX = ports.front().x;
        cab.equivalentPortY = ports.front().y;
    }
    cab.equivalentPortAreaCm2 =
        readNumber (keys, "equivalent_port_area_cm2", cab.equivalentPortAreaCm2) * (cab.portRear ? 0.35 : 1.0);
    cab.portHighFrequencyLeakageLowpassHz =
        readNumber (keys, "port_high_frequency_leakage_lowpass_hz", cab.portHighFrequencyLeakageLowpassHz);

    cab.cavityModes = readPeaks (keys, "cavity_modes");
    if (cab.cavityModes.empty())
        cab.cavityModes = readPeaks (keys, "cavity_modes_per_chamber");
    cab.panelModes = readPeaks (keys, "panel_modes");
    cab.baffleStepDepthDb = readNumber (keys, "baffle_step_depth_db", cab.baffleStepDepthDb);
    cab.diffractionTotalAmplitudeDb =
        readNumber (keys, "diffraction_total_amplitude_db", cab.diffractionTotalAmplitudeDb);
    cab.diffractionLowpassHz = readNumber (keys, "diffraction_lowpass_hz", cab.diffractionLowpassHz);

    if (const auto tail = completeNumbers (keys, "box_tail", 5))
        cab.boxTail = { linear ((*tail)[0]), linear ((*tail)[4]), (*tail)[1], (*tail)[2], (*tail)[3] };
}

void readDriver (const Keys& keys, Cab& cab)
{
    cab.driverXy = readPairs (keys, "driver_xy");
    cab.effectiveRadiusM = readNumber (keys, "effective_radius_m", cab.effectiveRadiusM);
    cab.coneDepthFractionOfRadius = readNumber (keys, "cone_depth_fraction_of_radius", cab.coneDepthFractionOfRadius);

    const auto ts = numbersOr (keys, "ts", { 50.0, 0.4, 30.0 });
    cab.fsHz = ts[0];
    cab.qts = ts[1];
    cab.vasL = ts[2];
    const auto chamber = numbersOr (keys, "chamber", { 60.0, 1.0, 1.0 });
    cab.chamberL = chamber[0];
    cab.chamberDrivers = chamber[1];
    cab.chamberCount = chamber[2];

    cab.coneFixedMassFraction = readNumber (keys, "cone_fixed_mass_fraction", cab.coneFixedMassFraction);
    cab.coilCornerHz = readNumber (keys, "coil_corner_hz", cab.coilCornerHz);
    cab.wooferLowpassHz = readNumber (keys, "woofer_lowpass_hz", cab.wooferLowpassHz);
    cab.wooferEnvelopeQ = readNumber (keys, "woofer_envelope_Q", cab.wooferEnvelopeQ);
    if (const auto second = completeNumbers (keys, "woofer_lowpass_second", 2))
    {
        cab.wooferLowpassSecondHz = (*second)[0];
        cab.wooferLowpassSecondQ = (*second)[1];
    }

    cab.coneDecoupleHz = readNumber (keys, "cone_decouple_hz", readRange (keys, "breakup_hz", 1200.0, 7000.0).lo);
    cab.coneDecoupleFloor = readNumber (keys, "cone_decouple_floor", cab.coneDecoupleFloor);
    cab.coneFloorJitterMs = readNumber (keys, "cone_floor_jitter_ms", cab.coneFloorJitterMs);
    const auto floorLowpassHz = readNumber (keys, "cone_floor_lowpass_hz", 0.0);
    cab.coneFloorLowpassHz = floorLowpassHz > 0.0 ? floorLowpassHz : cab.wooferLowpassHz;

    if (const auto top = completeNumbers (keys, "cap_top", 4))
        cab.capTop = { linear ((*top)[0]), (*top)[1], (*top)[2], (*top)[3] };
    if (const auto tail = completeNumbers (keys, "top_tail", 3))
        cab.tailTop = { linear ((*tail)[0]), (*tail)[1], (*tail)[2] };

    cab.bodyEq = readPeaks (keys, "body_eq");
    const auto topEq = readPeaks (keys, "top_eq");
    cab.bodyEq.insert (cab.bodyEq.end(), topEq.begin(), topEq.end());
}

void readHorn (const Keys& keys, Cab& cab)
{
    const auto horns = readPairs (keys, "horn_xy");
    cab.hornPresent = valueOf (keys, "horn") != "absent" && ! horns.empty();
    if (cab.hornPresent)
    {
        cab.hornX = horns.front().x;
        cab.hornY = horns.front().y;
    }

    cab.hornCrossoverHz = readNumber (keys, "horn_crossover_hz", cab.hornCrossoverHz);
    cab.hornFilterQ = readNumber (keys, "horn_filter_Q", cab.hornFilterQ);
    cab.hornLowpassHz = readNumber (keys, "horn_lowpass_hz", cab.hornLowpassHz);
    cab.hornExtraAcousticDepthM = readNumber (keys, "horn_extra_acoustic_depth_m", cab.hornExtraAcousticDepthM);
    cab.hornResponseEq = readPeaks (keys, "horn_response_eq");

    cab.hornAtMicGiven = keys.contains ("horn_at_mic_db");
    cab.hornAtMicDb = cab.hornAtMicGiven ? readNumber (keys, "horn_at_mic_db", -10.0)
                                         : readNumber (keys, "horn_sensitivity_relative_one_woofer_db", 6.0)
                                               + readNumber (keys, "horn_attenuator_db", -6.0);
}

void readMicrophone (const Keys& keys, Cab& cab)
{
    cab.figure8 = valueOf (keys, "mic_pattern") == "figure8";
    cab.proximityStrength = readNumber (keys, "proximity_strength", cab.proximityStrength);
    cab.proximityCornerHz = readNumber (keys, "proximity_corner_hz", cab.proximityCornerHz);
    cab.micHighpassHz = readNumber (keys, "mic_highpass_hz", cab.micHighpassHz);
    cab.micTopCornerHz = readNumber (keys, "mic_top_corner_hz", cab.micTopCornerHz);
    cab.micLowpassHz = readNumber (keys, "mic_lowpass_hz", cab.micLowpassHz);
    if (const auto offAxis = completeNumbers (keys, "mic_off_axis", 2))
    {
        cab.micOffAxisDb = (*offAxis)[0];
        cab.micOffAxisFullHz = (*offAxis)[1];
    }
    cab.micPresenceEq = readPeaks (keys, "mic_presence_eq");

    cab.micDistanceM = readNumber (keys, "mic_distance_m", readNumber (keys, "mic_distance_from_cap_plane_m", 0.05));
    cab.micOffsetX = readNumber (keys, "mic_radial_offset_fraction", cab.micOffsetX);
    cab.micAxisTiltDeg = readNumber (keys, "mic_axis_tilt_deg", cab.micAxisTiltDeg);
    cab.sectionMicDistanceM = cab.micDistanceM;
    cab.sectionMicOffsetX = cab.micOffsetX;
    cab.sectionMicAxisTiltDeg = cab.micAxisTiltDeg;
}

void readRoom (const Keys& keys, Cab& cab)
{
    cab.floorGapM = readNumber (keys, "floor_gap_m", cab.floorGapM);
    cab.floorReflection = readNumber (keys, "floor_reflection", cab.floorReflection);
    cab.roomWidthM = readNumber (keys, "room_width_m", cab.roomWidthM);
    cab.roomLengthM = readNumber (keys, "room_length_m", cab.roomLengthM);
    cab.roomHeightM = readNumber (keys, "room_height_m", cab.roomHeightM);
    cab.roomBackM = readNumber (keys, "room_back_m", cab.roomBackM);
    cab.roomSideM = readNumber (keys, "room_side_m", cab.roomSideM);
    cab.roomAbsorption = readNumber (keys, "room_absorption", cab.roomAbsorption);
    cab.roomAbsorptionHigh = readNumber (keys, "room_absorption_high", cab.roomAbsorption);
    cab.roomTail = readNumber (keys, "room_tail", cab.roomTail);
    cab.lengthMs = readNumber (keys, "length_ms", cab.lengthMs);
    cab.tailFadeMs = readNumber (keys, "tail_fade_ms", cab.tailFadeMs);
}

/** Uniform numbers from 0 up to 1, the same everywhere. */
class Dice
{
public:
    explicit Dice (std::uint32_t seed) : engine (seed) {}

    double roll()
    {
        const auto low = static_cast<double> (engine());
        const auto high = static_cast<double> (engine());
        return (low + high * 0x1p32) * 0x1p-64;
    }

    double roll (const Range& range) { return range.lo + roll() * (range.hi - range.lo); }

private:
    std::mt19937 engine;
};

/**
 * Draws how the cones break up. What a saved design sounds like depends on the order of the rolls, so each one has a
 * statement of its own.
 */
void drawModes (const Keys& keys, Cab& cab)
{
    Dice dice (static_cast<std::uint32_t> (static_cast<std::int64_t> (readNumber (keys, "seed", 1.0))));

    const auto breakup = readRange (keys, "breakup_hz", 1200.0, 7000.0);
    const auto q = readRange (keys, "mode_Q", 3.0, 9.0);
    const auto residue = readRange (keys, "mode_residue_abs", 0.08, 0.4);
    const auto count = static_cast<int> (std::clamp (readNumber (keys, "mode_count", 16.0), 0.0, 1000.0));
    const auto gain = readNumber (keys, "mode_gain", 1.0);
    const auto jitter = readNumber (keys, "mode_spacing_jitter_fraction", 0.2);
    const auto hasLevels = keys.contains ("mode_level_rel_piston_db_first3");
    const auto firstLevels = readRange (keys, "mode_level_rel_piston_db_first3", 4.0, 8.0);
    const auto otherLevels = readRange (keys, "mode_level_rel_piston_db_rest", -2.0, 4.0);
    const auto axisymmetricShare = readNumber (keys, "mode_axisymmetric_share", 0.25);
    const auto asymmetry = readNumber (keys, "mode_asymmetry_eps", 0.0);

    std::vector<Mode> modes;
    const auto step = logarithm (breakup.hi / breakup.lo) / std::max (count - 1, 1);
    for (int k = 0; k < count; ++k)
    {
        Mode mode;
        mode.freqHz = breakup.lo * exponential (((2.0 * dice.roll() - 1.0) * jitter + k) * step);
        mode.q = q.lo * exponential (dice.roll() * logarithm (q.hi / q.lo));
        const auto magnitude = dice.roll (residue) * gain;
        mode.residue = dice.roll() < 0.5 ? -magnitude : magnitude;
        mode.radialOrder = static_cast<int> (dice.roll() * 6.999);
        mode.angularOrder = static_cast<int> (dice.roll() * 3.999);
        mode.angularPhase = dice.roll() * 2.0 * pi;
        mode.radialPhase = dice.roll() * pi;

        if (hasLevels)
        {
            const auto level = dice.roll (k < 3 ? firstLevels : otherLevels);
            mode.residue = linear (level) - 1.0;
            if (level > 0.0 && dice.roll() < 0.3)
                mode.residue = -mode.residue;
            if (axisymmetricShare > dice.roll())
                mode.angularOrder = 0;
            else
                mode.angularOrder = static_cast<int> (dice.roll() * 2.999) + 1;
            mode.asymmetry = dice.roll() < 0.5 ? -asymmetry : asymmetry;
        }
        modes.push_back (mode);
    }

    const auto frequencySpread = readRange (keys, "driver_mode_frequency_spread_percent", -1.5, 1.5);
    const auto residueSpread = readRange (keys, "driver_mode_residue_spread_db", -1.0, 1.0);
    const auto sensitivitySpread = readRange (keys, "driver_sensitivity_spread_db", -0.5, 0.5);
    for (std::size_t driver = 0; driver < cab.driverXy.size(); ++driver)
    {
        auto own = modes;
        for (auto& mode : own)
        {
            mode.freqHz *= 1.0 + dice.roll (frequencySpread) * 0.01;
            mode.residue *= linear (dice.roll (residueSpread));
        }
        cab.driverModes.push_back (std::move (own));
        cab.driverGains.push_back (linear (dice.roll (sensitivitySpread)));
    }
}

/** Replaces the model's own back: 0 closed, 1 ported, 2 open, 3 half open. */
void replaceBack (const Keys& keys, int back, Cab& cab)
{
    if (back == 0 || back == 2 || back == 3)
    {
        cab.ported = false;
        cab.open = back != 0;
        cab.half = back == 3;
    }
    else if (back == 1 && ! cab.ported)
    {
        cab.ported = true;
        cab.open = false;
        cab.portRear = false;
        if (! keys.contains ("equivalent_port_xy"))
        {
            cab.equivalentPortX = 0.0;
            cab.equivalentPortY = 0.045 - cab.baffleHeightM / 2.0;
        }
        if (! keys.contains ("fb_hz"))
            cab.fbHz = std::clamp (0.85 * cab.fsHz, 35.0, 55.0);
    }
}

} // namespace

double readNumber (const Keys& keys, std::string_view key, double fallback)
{
    const auto value = valueOf (keys, key);
    return value.empty() ? fallback : numberIn (value);
}

std::vector<double> readNumbers (std::string_view value)
{
    constexpr std::string_view separators = " ,/";
    std::vector<double> numbers;
    for (auto start = value.find_first_not_of (separators); start != std::string_view::npos;)
    {
        const auto end = std::min (value.find_first_of (separators, start), value.size());
        numbers.push_back (numberIn (value.substr (start, end - start)));
        start = value.find_first_not_of (separators, end);
    }
    return numbers;
}

std::vector<Point> readPairs (const Keys& keys, std::string_view key)
{
    const auto numbers = readNumbers (valueOf (keys, key));
    std::vector<Point> pairs;
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 2)
        pairs.push_back ({ numbers[i], numbers[i + 1] });
    return pairs;
}

Range readRange (const Keys& keys, std::string_view key, double lo, double hi)
{
    if (! keys.contains (key))
        return { lo, hi };

    const auto value = valueOf (keys, key);
    const auto dots = value.find ("..");
    if (dots == std::string_view::npos)
        return { numberIn (value), numberIn (value) };
    return { numberIn (value.substr (0, dots)), numberIn (value.substr (dots + 2)) };
}

std::vector<Peak> readPeaks (const Keys& keys, std::string_view key)
{
    const auto value = valueOf (keys, key);
    const auto numbers = readNumbers (value == "none" ? std::string_view() : value);
    std::vector<Peak> peaks;
    for (std::size_t i = 0; i + 2 < numbers.size(); i += 3)
        peaks.push_back ({ numbers[i], numbers[i + 1], numbers[i + 2] });
    return peaks;
}

Cab readCabKeys (const Keys& keys)
{
    Cab cab;
    readBox (keys, cab);
    readDriver (keys, cab);
    readHorn (keys, cab);
    readMicrophone (keys, cab);
    readRoom (keys, cab);
    drawModes (keys, cab);
    return cab;
}

Cab cabFromSections (const Sections& sections, std::string_view box, const Shot& shot)
{
    auto keys = resolveInherit (sections, std::string (box) + " cap");
    const auto lay = [&] (const std::string& name) { layOver (keys, resolveInherit (sections, name)); };

    if (! shot.speaker.empty())
        lay ("speaker-" + shot.speaker);
    if (! shot.cone.empty())
        lay ("speaker-" + (shot.speaker.empty() ? std::string (valueOf (keys, "speaker_name")) : shot.speaker) + '-'
             + shot.cone);
    if (! shot.room.empty())
        lay ("room-" + shot.room);
    if (! shot.model.empty())
        lay ("mic-" + shot.model);

    auto cab = readCabKeys (keys);
    cab.micOffsetX = shot.x;
    cab.micOffsetY = shot.y;
    cab.micDistanceM = shot.distance;
    cab.micAxisTiltDeg = shot.angle;
    cab.hornPresent = cab.hornPresent && shot.horn;
    cab.hornAtMicDb += shot.hornDb;

    // In a room, its own back wall stands where the single wall would.
    const auto hasRoom = cab.roomWidthM > 0.0;
    if (shot.wall && hasRoom)
        cab.roomBackM = cab.backWallM;
    if (! shot.wall || hasRoom)
        cab.backWallM = 0.0;

    replaceBack (keys, shot.back, cab);
    return cab;
}

} // namespace cabir::synth
