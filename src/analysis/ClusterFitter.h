#pragma once

#include "analysis/SegmentSpectrum.h"

#include <Eigen/Dense>

#include <complex>
#include <limits>
#include <span>
#include <vector>

namespace wrenamp::analysis
{

/** A decaying sine: one partial of a string or one harmonic of the hum. At sample n of the segment it is
    amplitude * exp ((i * omega - decay) * n) plus the complex conjugate. */
struct Partial
{
    int owner = -1;          // index of the string; -1: hum
    int harmonic = 1;        // its number, from 1
    bool fromShared = false; // its string was only found at a frequency that hum or another string occupies, too
    bool aboveLimit = false; // too high to be used to measure its string
    bool active = true;      // takes part in fits

    double omega = 0.0; // radians per sample
    double decay = 0.0;
    std::complex<double> amplitude;

    // Priors for the fit; a sigma of 0 means that there is none.
    double omegaPrior = 0.0, omegaPriorSigma = 0.0;
    double decayPrior = 0.0, decayPriorSigma = 0.0;
    double omegaMin = 0.0, omegaMax = std::numbers::pi;

    double omegaVariance = unknown; // set by the fit

    static constexpr double unknown = std::numeric_limits<double>::infinity();

    /** Returns the amplitude of the sine in the middle of the segment. */
    double level (int segmentLength) const noexcept;

    /** Limits a frequency to the range from omegaMin to omegaMax. */
    double clampOmega (double wantedOmega) const noexcept;

    /** Returns the standard deviation of the fitted frequency. */
    double sigmaCents() const noexcept;

    /** Returns whether the partial can be used to measure the string. */
    bool isUsableFor (int string) const noexcept;
};

/** Partials so close to each other that they can only be measured together. */
struct Cluster
{
    int firstPartial = 0; // index in the table of all partials, where those of a cluster are consecutive
    int clusterPartials = 0;
    int firstBin = 0, lastBin = 0;

    double residualEnergy = 0.0; // of the spectrum minus the fitted partials
    double cost = 0.0;

    int numBins() const noexcept { return lastBin - firstBin + 1; }

    std::span<Partial> partialsIn (std::vector<Partial>& table) const noexcept;
};

/** Fits the partials of a cluster to the spectrum. */
class ClusterFitter
{
public:
    static constexpr int mostPartials = 8;
    static constexpr int mostBins = 512;

    explicit ClusterFitter (const SegmentSpectrum&);

    /** Fits the cluster's active partials. The other partials in the table are subtracted from the spectrum first. */
    void fitCluster (std::vector<Partial>& table, Cluster&, int maxIterations, bool amplitudesOnly);

    /** The energy of a partial within the band of its cluster. */
    double energyOf (const Partial&, const Cluster&);

    /** Moves a partial to where the last fit of its cluster has left the largest residual. */
    void moveToLargestResidual (Partial&, const Cluster&) const;

    double workDone = 0.0; // estimated operations so far

private:
    static constexpr int mostParameters = 4 * mostPartials;

    /** Four values per partial: real and imaginary part of the amplitude, omega, decay. */
    using Parameters = Eigen::Matrix<double, Eigen::Dynamic, 1, 0, mostParameters, 1>;
    using Information = Eigen::Matrix<double, Eigen::Dynamic, Eigen::Dynamic, 0, mostParameters, mostParameters>;
    using Band = Eigen::ArrayXcd;

    /** Spectrum minus model: the real parts of all bins, then the imaginary parts. */
    struct Residual
    {
        Eigen::VectorXd values;
        Eigen::MatrixXd jacobian; // of the model; that of the residual has the opposite sign
        double energy = 0.0;
    };

    /** Spectrum of a partial with amplitude 1 (`sums`) and its derivative with respect to i * omega - decay (`slopes`).
        The mirror arrays hold the same for the negative frequency. */
    struct Model
    {
        Band sums, slopes, mirrorSums, mirrorSlopes;
    };

    void partialModelSpectrum (const Cluster&, double omega, double decay);
    Band contribution (const Partial&, const Cluster&);
    void isolateBand (const std::vector<Partial>& table, const Cluster&);
    void clusterResidual (const Cluster&, const Parameters&, Residual&);
    void fitAmplitudes (const Cluster&, Parameters&);
    double priorCost (const Partial&, double omega, double decay) const noexcept;
    double cost (const Parameters&, const Residual&) const noexcept;
    void minimise (const Cluster&, Parameters&, int maxIterations);
    void clampParameters (Parameters&) const noexcept;
    void swapPartials (const Cluster&, Parameters&);
    void estimateVariances (const Cluster&);
    void addAmplitudePriors (Information&) const noexcept;
    double residualWork (const Cluster&) const noexcept;

    const SegmentSpectrum& segment;

    // Valid during a fit
    std::vector<Partial*> members;
    double amplitudeWeight = 0.0; // of the prior that keeps amplitudes small
    Band band;                    // spectrum of the cluster without the partials outside it
    Model model;
    Residual current, next;
};

} // namespace wrenamp::analysis
