#pragma once

#include "dsp/FractionalDelayLine.h"
#include "dsp/SpectrumHistory.h"

#include <array>
#include <cstddef>

namespace wrenamp::dsp
{

/** Convolves with the taps of a response that lie at least two blocks behind the newest sound. So the work for a block
    can be done while the one before it plays: a little in every callback.

    There is room for two responses, 0 and 1, which start and stop on their own.
*/
class LateConvolver
{
public:
    enum class Readiness
    {
        always,  // a response is heard at once
        onDemand // costs nothing while no response reaches this far; the next one has to wait
    };

    /** What was heard, a line for each channel. The owner keeps it. */
    using Past = std::array<FractionalDelayLine, 2>;

    /** The long transforms leave `margin` samples at both ends of each block to those of another convolver. */
    LateConvolver (const Past& input, Readiness whenAsked, int marginSamples) noexcept
        : past (input), readiness (whenAsked), margin (marginSamples)
    {
    }

    /** To be called while nothing plays. The block is a power of two; responses may be shorter than its double. */
    [[nodiscard]] bool prepare (int blockLength, int maxLength, int numChannels);

    /** For the loading thread, while this response does not run. */
    void load (size_t index, const float* response, int length);

    // For the audio thread

    void reset() noexcept;

    /** Gives the samples until the response can be heard. */
    int start (size_t index) noexcept;
    void stop (size_t index) noexcept;

    /** A piece of sound must not be longer. */
    int samplesLeftInBlock() const noexcept { return block - position; }

    /** How much of the past it asks for. */
    int getLongestMemory() const noexcept { return ((readiness == Readiness::always ? 1 : maxParts) + 2) * block; }

    /** What the response adds to the next piece, or null. */
    const float* soundOf (size_t index, int channel) const noexcept;
    /** Once the input of the piece belongs to the past. */
    void advance (int numSamples) noexcept;

private:
    struct Response
    {
        AlignedVector<float> spectra; // of its parts, each as long as a block
        int parts = 0;

        struct Output
        {
            AlignedVector<float> now, next; // the sound of this block and of the one after
            AlignedVector<float> sum;       // the spectrum of the latter
        };
        std::array<Output, 2> outputs;
        int summed = 0;   // parts that the sum contains
        int finished = 0; // channels whose sum has become sound
        bool sounds = false;
    };

    bool needsSpectra() const noexcept;
    int countBlocksHeard() const noexcept;
    void startBlock() noexcept;
    void startSum (Response& response) const noexcept;
    void workAhead (Response& response) noexcept;
    void addPart (Response& response, int part, int age) noexcept;
    void finish (Response& response, int channel, AlignedVector<float> Response::Output::*target) noexcept;
    void transform (int channel, int age) noexcept;

    const Past& past;
    const Readiness readiness;
    const int margin;
    int block = 0, channels = 1, maxParts = 0;
    int position = 0; // in the block
    int heard = 0;    // samples since the reset, as far as they count

    SpectrumHistory history;
    int awaiting = 0; // channels whose latest spectrum is still to come

    std::array<Response, 2> responses;
    AlignedVector<float> window; // of the past

    RealFft loader;
    AlignedVector<float> loaderInput;
};

/** As many parts of this length do the taps from `start` on fill. */
int partsFor (int length, int start, int partLength) noexcept;

/** Cuts the response from `start` on into parts and transforms each, padded to twice its length. `input` has room for
    one. */
void transformParts (
    const float* response, int length, int start, int numParts, RealFft& fft, float* input, float* spectra);

} // namespace wrenamp::dsp
