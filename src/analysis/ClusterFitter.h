#pragma once

#include "analysis/SegmentSpectrum.h"

#include <Eigen/Dense>

#include <complex>
#include <limits>
#include <vector>

namespace wrenamp::analysis
{

/** One partial of a string or one harmonic of the hum: a sine that dies away. Over the samples n of the segment it is
    amplitude * exp ((i * omega - decay) * n) and the same with the sign of i reversed. */
struct Partial
{
    int owner = -1;          // the string; -1 is hum
    int harmonic = 1;        // its number, from 1
    bool fromShared = false; // the string was only found where another one sounds, too
    bool aboveLimit = false; // too high to tell about its string
    bool active = true;      // takes part in fits

    double omega = 0.0; // radians per sample
    double decay = 0.0;
    std::complex<double> amplitude;

    // What is known beforehand; a deviation of 0 means nothing is.
    double omegaPrior = 0.0, omegaPriorSigma = 0.0;
    double decayPrior = 0.0, decayPriorSigma = 0.0;
    double omegaMin = 0.0, omegaMax = std::numbers::pi;

    double omegaVariance = unknown; // after the fit

    static constexpr double unknown = std::numeric_limits<double>::infinity();

    /** In the middle of the segment. */
    double level (int segmentLength) const noexcept;

    /** The nearest frequency that its bounds allow. */
    double withinBounds (double wantedOmega) const noexcept;
};

/** Partials so close to each other that they can only be measured together. */
struct Cluster
{
    int firstPartial = 0; // consecutive ones in the table, which is sorted by frequency
    int clusterPartials = 0;
    int firstBin = 0, lastBin = 0;

    double residualEnergy = 0.0; // what the partials leave unexplained
    double cost = 0.0;

    int numBins() const noexcept { return lastBin - firstBin + 1; }
};

/** Finds the sines that explain a piece of the spectrum best. */
class ClusterFitter
{
public:
    static constexpr int mostPartials = 8;
    static constexpr int mostBins = 512;

    ClusterFitter (const SegmentSpectrum&, std::vector<Partial>& table);

    /** Changes the cluster's active partials; the others in the table only matter where they reach into the band. */
    void fitCluster (Cluster&, int maxIterations, bool amplitudesOnly);

    /** The energy of a partial within the band of its cluster. */
    double energyOf (const Partial&, const Cluster&);

    /** The bin between these frequencies where the last fit left most unexplained; -1 without one. */
    int leastExplainedBin (const Cluster&, double omegaMin, double omegaMax) const;

    double workDone = 0.0; // estimated operations, ever

private:
    static constexpr int mostParameters = 4 * mostPartials;

    /** For each partial the parts of its amplitude, its omega and its decay. */
    using Parameters = Eigen::Matrix<double, Eigen::Dynamic, 1, 0, mostParameters, 1>;
    using Information = Eigen::Matrix<double, Eigen::Dynamic, Eigen::Dynamic, 0, mostParameters, mostParameters>;
    using Band = Eigen::ArrayXcd;

    /** Each bin twice: first the real parts, then the imaginary ones. */
    struct Residual
    {
        Eigen::VectorXd values;
        Eigen::MatrixXd jacobian; // of the model, which is the residual's with the sign reversed
        double energy = 0.0;
    };

    /** A partial of amplitude 1 as the spectrum shows it, the same with every sample multiplied by its number, and both
        for the mirrored frequency. */
    struct Model
    {
        Band sums, slopes, mirrorSums, mirrorSlopes;
    };

    void partialModelSpectrum (const Cluster&, double omega, double decay);
    Band contribution (const Partial&, const Cluster&);
    void isolateBand (const Cluster&);
    void clusterResidual (const Cluster&, const Parameters&, Residual&);
    void fitAmplitudes (const Cluster&, Parameters&);
    double priorCost (const Partial&, double omega, double decay) const noexcept;
    double cost (const Parameters&, const Residual&) const noexcept;
    void minimise (const Cluster&, Parameters&, int maxIterations);
    void limit (Parameters&) const noexcept;
    void swapPartials (const Cluster&, Parameters&);
    void estimateVariances (const Cluster&);
    void addAmplitudePriors (Information&) const noexcept;
    double residualWork (const Cluster&) const noexcept;

    const SegmentSpectrum& segment;
    std::vector<Partial>& table;

    // During a fit
    std::vector<Partial*> members;
    double amplitudeWeight = 0.0;
    Band band; // without the partials outside the cluster
    Model model;
    Residual current, next;
};

} // namespace wrenamp::analysis
