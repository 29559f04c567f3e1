#pragma once

#include "analysis/AnalysisRing.h"
#include "dsp/Biquad.h"
#include "dsp/RealFft.h"

#include <array>
#include <vector>

namespace wrenamp::analysis
{

/** Finds the period of a single note by comparing the signal with itself, first over one period, then over several. */
class PitchEstimator
{
public:
    void prepare (double sampleRate);

    /** In Hz; 0 when the signal is quieter than `floorAmplitude` (RMS) or has no clear period. */
    float estimate (const AnalysisRing::Snapshot&, double lowestHz, double floorAmplitude);

private:
    struct Peak
    {
        double lag, height;
    };

    void decimate (const AnalysisRing::Snapshot&);
    void correlate();
    double likeness (int lag, double product) const;
    Peak interpolate (int lag, double before, double at, double after) const;
    double refine (Peak);

    double rate = 0.0;  // of the decimated signal
    int decimation = 0; // 0: the device rate is beyond all use
    std::array<dsp::BiquadCoefficients, 2> lowPass;

    std::vector<double> signal;       // decimated, without its mean
    std::vector<double> energyBefore; // sums of squares
    std::vector<double> likenesses;   // by lag

    dsp::RealFft fft;
    std::vector<float> forwards, backwards; // the spectra of the signal and its mirror image
    std::vector<float> products;            // of the signal with itself; lag 0 is where it ends
};

} // namespace wrenamp::analysis
