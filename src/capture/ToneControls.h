#pragma once

#include "dsp/Biquad.h"
#include "library/DeviceLibrary.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// What the tone controls and the blend of a device do at a given value. A value is the text of a position, or a step
// number for a control that sweeps.

namespace mossgate::rigplayer
{

using ToneControl = wrenamp::device::DeviceLibrary::ToneControl;
using Blend = wrenamp::device::DeviceLibrary::Blend;

/** Where a step number lies on the way from 0 to the last step, 0 to 1. Nothing for other texts, or without steps. */
std::optional<double> positionFraction (int sweep, const std::string& value);

/** The one of a selector's values whose step number is nearest; the first when none has any. */
const std::string& nearestStep (const std::vector<std::string>& values, double step);

/** What a tone control or a blend starts with. */
template <typename Control>
const std::string& startValueOf (const Control& control)
{
    return control.default_value.empty() ? control.reference : control.default_value;
}

/** Where a dial from 0 to 1 stands for a value of the control. Nothing when the control has no such value. */
std::optional<double> dialFor (const ToneControl& control, const std::string& value);

/** The position of a control that switches, for such a dial; null when the control sweeps. */
const wrenamp::device::DeviceLibrary::ControlValue* positionAt (const ToneControl& control, float dial);

/** What a frequency control sets for a section of another control. */
struct SweepPoint
{
    double hz = 0.0;
    double q = 0.0; // 0 leaves the section's own
};

std::optional<SweepPoint> sweepAt (const ToneControl& control, const std::string& value);

/** Whether the control has measured curves instead of sections. */
bool hasCurves (const ToneControl& control);

/** Whether the control makes its device one that shapes the tone itself. A switch between measured curves does not, so
    the player keeps the equaliser.
*/
bool shapesTone (const ToneControl& control);

/** The sections of a control at a value. `frequencyOf` says what the frequency control of that name is set to. */
std::vector<wrenamp::dsp::BiquadCoefficients>
sectionsAt (const ToneControl& control,
            const std::string& value,
            const std::function<std::optional<SweepPoint> (const std::string&)>& frequencyOf,
            double sampleRate);

/** Reads a response in dB over ascending frequencies: linear in the logarithm of the frequency, and level beyond the
    ends. */
double dbAt (const std::vector<double>& frequencies, const std::vector<double>& db, double hz);

/** Such a response. */
struct Curve
{
    std::vector<double> frequencies;
    std::vector<double> db;

    double at (double hz) const { return dbAt (frequencies, db, hz); }
};

/** The measured curve of a control at a value; empty when there is none. */
Curve curveAt (const ToneControl& control, const std::string& value);

/** The response of a blend's dry path; empty when there is none. */
Curve dryCurve (const Blend& blend);

struct BlendGains
{
    float dry = 0.0f; // -4 to 4
    float wet = 1.0f; // 0 to 4
};

BlendGains blendGainsAt (const Blend& blend, const std::string& value);

/** A minimum-phase response of 1024 samples with the curve's magnitude; empty when the curve is level at 0 dB. */
std::vector<float> designCurveFilter (const Curve& curve, double sampleRate);

/** 1 for next to nothing and for what is no number. */
float gainFromDb (double db);

} // namespace mossgate::rigplayer

namespace wrenamp::core
{

/** What a selector starts with. */
std::string currentOptionName (const device::PackControl& group);

} // namespace wrenamp::core
