#pragma once

#include "analysis/AnalysisRing.h"
#include "dsp/Biquad.h"
#include "dsp/RealFft.h"

#include <array>
#include <vector>

namespace wrenamp::analysis
{

/** Estimates the pitch of a single note by autocorrelation: first from the lag of one period, then of several. */
class PitchEstimator
{
public:
    void prepare (double sampleRate);

    /** Returns the pitch in Hz, or 0 when the RMS of the signal is below `floorAmplitude` or it has no clear period. */
    float estimate (const AnalysisRing::Snapshot&, double lowestHz, double floorAmplitude);

private:
    struct Peak
    {
        double lag, height;
    };

    void decimate (const AnalysisRing::Snapshot&);
    void correlate();
    double normalise (int lag, double product) const;
    Peak interpolate (int lag, double before, double at, double after) const;
    double refine (Peak);

    double rate = 0.0;  // sample rate after decimation
    int decimation = 0; // 0: disabled, because the sample rate is too high or there is no FFT
    std::array<dsp::BiquadCoefficients, 2> lowPass;

    std::vector<double> signal;          // decimated, DC offset removed
    std::vector<double> energyBefore;    // element i is the sum of the first i squared samples
    std::vector<double> autocorrelation; // normalised, by lag; in refine() it begins at another lag than 0

    dsp::RealFft fft;
    std::vector<float> forwards, backwards; // spectra of the signal and of its time reversal
    std::vector<float> rawAutocorrelation;  // not normalised; lag 0 is at signal.size() - 1
};

} // namespace wrenamp::analysis
