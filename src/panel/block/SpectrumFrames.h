#pragma once

#include "dsp/RealFft.h"
#include "engine/Lanes.h"
#include "tables/Palette.h"

#include <array>
#include <vector>

namespace wrenamp
{

std::vector<float> hannWindow (int size);

/** How loud each frequency of a signal is, in decibels below a full sine: a running average, and peaks that fall. */
class SpectrumFrames
{
public:
    static constexpr float silence = -200.0f;

    SpectrumFrames();

    /** At every tick of a picture's timer: takes the frame that waits, or lets the levels fall. Frames of another order
        or of a stage that is off are dropped. Each tap has one reader. True when the picture has to be drawn anew. */
    bool poll (SpectrumTap& tap, bool isOn = true);

    /** Analyses the samples in `input`, 2^order of them. The first frame of another order counts at once. */
    void setFftOrder (int order);

    /** A tick without a frame. */
    void idle();

    int getFftSize() const noexcept { return fft.getSize(); }
    const std::vector<float>& getAverage() const noexcept { return average; }
    const std::vector<float>& getPeak() const noexcept { return peak; }

    SpectrumTap::Frame input;
    float fallStep = 0.8f;   // of the peaks, in dB a tick
    float smoothing = 0.25f; // the share of a new frame in the average

private:
    void setSize (int size);

    dsp::RealFft fft;
    std::vector<float> window, transformed;
    std::vector<double> levels;       // of the latest frame, by bin
    std::vector<float> average, peak; // by bin
    int idleTicks = 0;
    bool visible = false;
};

/** A spectrum as points of a picture from 20 Hz to 20 kHz, in dB. It is lifted by 4.5 dB an octave above 1 kHz, so that
    music lies level. */
struct SpectrumColumns
{
    /** Chooses the number of points for a picture of this width. */
    explicit SpectrumColumns (float width);

    /** Reads the levels at the frequencies of the points. */
    SpectrumColumns (float width, const SpectrumFrames&, double sampleRate);

    double frequency (int point) const;

    static constexpr int most = 901;
    int count;
    std::array<float, most> average, peak;
};

/** What lifts a level in SpectrumColumns. */
double spectrumTiltDb (double frequency);

struct SpectrumLook
{
    juce::Colour colour;
    float fillAlpha; // three tenths down the picture, from where it fades towards the foot
    float peakAlpha;
    float averageAlpha = 0.0f; // of a line along the top of the fill
    float footAlpha = 0.02f;
    float topDb = 0.0f; // the foot is at -90 dB
};

// What goes into a stage, and what comes out of it
inline const SpectrumLook spectrumBefore { theme::spectrum, 0.14f, 0.30f };
inline const SpectrumLook spectrumAfter { theme::orange, 0.18f, 0.55f };

void paintSpectrum (juce::Graphics&, juce::Rectangle<float> area, const SpectrumColumns&, const SpectrumLook&);

} // namespace wrenamp
