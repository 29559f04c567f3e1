#pragma once

#include "capture/ToneData.h"
#include "dsp/Equaliser.h"

namespace wrenamp
{

class AmpProcessor;

/** Returns the gain of an equaliser's high-pass and low-pass at a frequency, in dB. */
double biquadCascadeDb (const eq::Equaliser&, double hz);
/** Returns the gain of all 13 sections of an equaliser at a frequency, in dB. */
double biquadCascadeDb13 (const eq::Equaliser&, double hz);

/** The frequency response of the amplifier's equaliser. While the device's own tone controls replace the bands, the
    response consists of these controls and the equaliser's high-pass and low-pass. */
class EqResponse
{
public:
    explicit EqResponse (AmpProcessor&);

    /** Returns the gain in dB. */
    double at (double hz) const;

    /** Reads the controls. Returns a revision number, which changes with the response. */
    int update();

    /** Sets whether the device's own tone controls replace the bands. */
    void setDeviceTone (bool);
    bool isDeviceTone() const noexcept { return deviceTone; }

    /** Returns whether the bands are bypassed because the device shapes the tone itself. */
    bool areBandsBypassed() const noexcept { return bandsBypassed; }

    /** Returns the settings as of the last update(), including those of bypassed bands. */
    const eq::Settings& getSettings() const noexcept { return controls; }

private:
    eq::Settings readSettings (bool withoutBands) const;
    bool readDeviceTone();
    double deviceToneDb (double hz) const;

    AmpProcessor& amp;
    const eq::Parameters parameters;
    eq::Settings controls;
    eq::Equaliser equaliser; // computes coefficients, processes no sound
    mossgate::rigplayer::ToneData tone;
    bool deviceTone = false;
    bool bandsBypassed = false;
    int revision = 0;
};

} // namespace wrenamp
