#pragma once

#include "dsp/Biquad.h"
#include "library/DeviceLibrary.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// Computes the filters and gains of a device's tone controls and blend. A value is the text of a position, or a step
// number for a continuous control.

namespace mossgate::rigplayer
{

using ToneControl = wrenamp::device::DeviceLibrary::ToneControl;
using Blend = wrenamp::device::DeviceLibrary::Blend;

/** Converts a step number to a position from 0 to 1. Returns nothing for any other text and for a control without
    steps. */
std::optional<double> positionFraction (int sweep, const std::string& value);

/** Returns the value whose step number is nearest, or the first value when none is a step number. */
const std::string& nearestStep (const std::vector<std::string>& values, double step);

/** Returns the default of a tone control or blend, or its reference if it has no default. */
template <typename Control>
const std::string& startValueOf (const Control& control)
{
    return control.default_value.empty() ? control.reference : control.default_value;
}

/** Converts the name of a switch position to a knob position from 0 to 1. If several positions have this name, the last
    one counts. Returns nothing when there is none, and for a continuous control. */
std::optional<double> dialFor (const ToneControl& control, const std::string& name);

/** Returns the position of a switch for a knob position from 0 to 1, or nullptr for a continuous control. */
const wrenamp::device::DeviceLibrary::ControlValue* positionAt (const ToneControl& control, float dial);

/** The settings that a frequency control makes for a section of another control. */
struct SweepPoint
{
    double hz = 0.0;
    double q = 0.0; // 0 means the section's own Q
};

std::optional<SweepPoint> sweepAt (const ToneControl& control, const std::string& value);

/** Returns whether the control has measured curves instead of sections. */
bool hasCurves (const ToneControl& control);

/** Returns whether the control can replace the amplifier's equaliser, which then stays flat. A switch between measured
    curves cannot. */
bool shapesTone (const ToneControl& control);

/** Designs the sections of a control at a value. `frequencyOf` returns the present setting of the frequency control
    with the given name. */
std::vector<wrenamp::dsp::BiquadCoefficients>
sectionsAt (const ToneControl& control,
            const std::string& value,
            const std::function<std::optional<SweepPoint> (const std::string&)>& frequencyOf,
            double sampleRate);

/** Returns a response in dB at one frequency, interpolated linearly over the logarithm of the frequency and constant
    beyond the ends. `frequencies` must be ascending. */
double dbAt (const std::vector<double>& frequencies, const std::vector<double>& db, double hz);

/** A frequency response in dB. */
struct Curve
{
    std::vector<double> frequencies;
    std::vector<double> db;

    double at (double hz) const { return dbAt (frequencies, db, hz); }
};

/** Returns the measured curve of a control at a value; empty when there is none. */
Curve curveAt (const ToneControl& control, const std::string& value);

/** Returns the response of a blend's dry path; empty when there is none. */
Curve dryCurve (const Blend& blend);

struct BlendGains
{
    float dry = 0.0f; // -4 to 4
    float wet = 1.0f; // 0 to 4
};

BlendGains blendGainsAt (const Blend& blend, const std::string& value);

/** Returns a minimum-phase impulse response of 1024 samples with the magnitude of the curve. Empty when the curve is
    flat at 0 dB. */
std::vector<float> designCurveFilter (const Curve& curve, double sampleRate);

} // namespace mossgate::rigplayer

namespace wrenamp::core
{

/** Returns the default option of a selector. */
std::string currentOptionName (const device::PackControl& group);

} // namespace wrenamp::core
