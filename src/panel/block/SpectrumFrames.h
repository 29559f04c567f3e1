#pragma once

#include "dsp/RealFft.h"
#include "engine/AudioBlock.h"
#include "tables/Palette.h"

#include <array>
#include <vector>

namespace wrenamp
{

std::vector<float> hannWindow (int size);

/** A signal's spectrum in dB relative to a full-scale sine: a running average and falling peaks for each FFT bin. */
class SpectrumFrames
{
public:
    static constexpr float silence = -200.0f;

    SpectrumFrames();

    /** Call on every timer tick. Analyses the next frame, or lets the levels fall if there is none. Frames of another
        FFT order and frames of a stage that is off are dropped. Only one object may read a tap. Returns whether the
        picture has to be repainted. */
    bool poll (SpectrumTap& tap, bool isOn = true);

    /** Analyses the next frame, which is in `input` and has 2^order samples. After a change of the order, the levels of
        the frame replace the average and the peaks. */
    void setFftOrder (int order);

    /** Call for each tick without a frame: the levels fall. */
    void idle();

    int getFftSize() const noexcept { return fft.getSize(); }
    const std::vector<float>& getAverage() const noexcept { return average; }
    const std::vector<float>& getPeak() const noexcept { return peak; }

    SpectrumTap::Frame input;
    float fallStep = 0.8f;   // decay of the peaks, in dB per tick
    float smoothing = 0.25f; // weight of a new frame in the average

private:
    void setSize (int size);

    dsp::RealFft fft;
    std::vector<float> window, transformed;
    std::vector<double> levels;       // of the latest frame, by bin
    std::vector<float> average, peak; // by bin
    int idleTicks = 0;
    bool visible = false;
};

/** A spectrum as points of a picture from 20 Hz to 20 kHz, in dB. It is tilted by 4.5 dB per octave around 1 kHz, so
    that music looks flat. */
struct SpectrumColumns
{
    /** Chooses the number of points for a picture of this width. */
    explicit SpectrumColumns (float width);

    /** Reads the levels at the frequencies of the points. */
    SpectrumColumns (float width, const SpectrumFrames&, double sampleRate);

    double frequency (int point) const;

    static constexpr int maxCount = 901;
    int count;
    std::array<float, maxCount> average, peak;
};

/** Returns the tilt that SpectrumColumns adds at a frequency, in dB. */
double spectrumTiltDb (double frequency);

struct SpectrumLook
{
    juce::Colour colour;
    float fillAlpha; // of the fill in the upper 30 %; below, it fades to bottomAlpha
    float peakAlpha;
    float averageAlpha = 0.0f; // of the line along the average
    float bottomAlpha = 0.02f;
    float topDb = 0.0f; // level at the top; the bottom is at -90 dB
};

// For the input and the output of a stage
inline const SpectrumLook spectrumBefore { theme::spectrum, 0.14f, 0.30f };
inline const SpectrumLook spectrumAfter { theme::orange, 0.18f, 0.55f };

void paintSpectrum (juce::Graphics&, juce::Rectangle<float> area, const SpectrumColumns&, const SpectrumLook&);

} // namespace wrenamp
