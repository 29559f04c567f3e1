#pragma once

#include "capture/ToneData.h"
#include "dsp/Equaliser.h"

namespace wrenamp
{

class AmpProcessor;

// What an equaliser does to a frequency, in dB: its cuts, or all of it
double biquadCascadeDb (const eq::Equaliser&, double hz);
double biquadCascadeDb13 (const eq::Equaliser&, double hz);

/** What the amplifier's equaliser does to each frequency. While the device's own tone controls stand in its place, they
    count and only the cuts stay. */
class EqResponse
{
public:
    explicit EqResponse (AmpProcessor&);

    /** In dB. */
    double at (double hz) const;

    /** Looks at the controls. The number changes whenever the response does. */
    int update();

    void setDeviceTone (bool);
    bool isDeviceTone() const noexcept { return deviceTone; }

    /** The device shapes the tone and wants no other bands, whatever they are set to. */
    bool isKeptFlat() const noexcept { return keptFlat; }

    /** What the controls were set to at the last look, the tone controls also where the device keeps them flat. */
    const eq::Settings& getSettings() const noexcept { return controls; }

private:
    eq::Settings readSettings (bool flat) const;
    bool readDeviceTone();
    double deviceToneDb (double hz) const;

    AmpProcessor& amp;
    const eq::Parameters parameters;
    eq::Settings controls;
    eq::Equaliser equaliser; // only designs
    mossgate::rigplayer::ToneData tone;
    bool deviceTone = false;
    bool keptFlat = false;
    int revision = 0;
};

} // namespace wrenamp
