#pragma once

#include "dsp/FractionalDelayLine.h"
#include "dsp/ResponseSpectra.h"
#include "dsp/SpectrumHistory.h"

#include <array>
#include <cstddef>

namespace wrenamp::dsp
{

/** Partitioned overlap-save convolution with the part of an impulse response that follows its first two blocks.

    The response is cut into parts of one block. The spectrum of each part is multiplied by the spectrum of the input
    that it meets, and the sum of all products is transformed back. Part 0 meets the input of the last complete block
    before the output, part 1 the input of the block before that, and so on. The output of a block can therefore be
    computed during the block before, a little in every callback.

    Holds two responses, 0 and 1, which start and stop independently.
*/
class LateConvolver
{
public:
    enum class Readiness
    {
        always,  // keep spectra of the input at all times: a response can start at once
        onDemand // only while a response needs them: saves CPU time, but the next response starts later
    };

    /** The past input, one delay line per channel. Filled by the owner. */
    using Past = std::array<FractionalDelayLine, 2>;

    /** Computes no transforms in the first and last `marginSamples` of a block, where another convolver has its own. */
    LateConvolver (const Past& input, Readiness whenAsked, int marginSamples) noexcept
        : past (input), readiness (whenAsked), margin (marginSamples)
    {
    }

    /** Call only while audio is stopped. `blockLength` is a power of two. If `maxLength` is less than two blocks, there
        is nothing to convolve. */
    [[nodiscard]] bool prepare (int blockLength, int maxLength, int numChannels);

    /** Loading thread. Call only while this response is stopped. */
    void load (size_t index, const float* response, int length);

    // For the audio thread

    void reset() noexcept;

    /** Returns the number of samples until the response has an output. */
    int start (size_t index) noexcept;
    void stop (size_t index) noexcept;

    /** The longest piece that advance() takes. */
    int samplesLeftInBlock() const noexcept { return block - position; }

    /** The number of past input samples that are read. */
    int getLongestMemory() const noexcept { return ((readiness == Readiness::always ? 1 : maxParts) + 2) * block; }

    /** Returns the output of the response for the next piece, or nullptr while it is stopped. */
    const float* outputOf (size_t index, int channel) const noexcept;
    /** Call after the input of the piece has been added to `Past`. */
    void advance (int numSamples) noexcept;

private:
    /** Output of a response on one channel. */
    struct Output
    {
        AlignedVector<float> sum;           // of the products of spectra, as far as they are computed
        AlignedVector<float> current, next; // output of the current block and of the next one
    };

    struct Response
    {
        ResponseSpectra spectra;
        std::array<Output, 2> outputs;
        int partsSummed = 0;      // for the next block
        int channelsFinished = 0; // whose `next` is complete
        bool isRunning = false;
    };

    bool needsSpectra() const noexcept;
    int countPastBlocks() const noexcept;
    void beginBlock() noexcept;
    void beginSum (Response& response) const noexcept;
    void computeCurrentBlock (Response& response) noexcept;
    void computeNextBlock (Response& response) noexcept;
    int countPartsDue (const Response& response) const noexcept;
    void addPart (Response& response, int part, int age) noexcept;
    void finishSum (Output& output, AlignedVector<float>& target) noexcept;
    void transformInput (int channel, int age) noexcept;

    const Past& past;
    const Readiness readiness;
    const int margin;
    int block = 0, channels = 1, maxParts = 0;
    int sumStart = 0, sumEnd = 0; // positions in the block, see advance()
    int position = 0;             // in the block
    int inputSinceReset = 0;      // samples, limited to the number that can be needed

    SpectrumHistory history;
    int channelsToTransform = 0; // whose last complete block is not in the history yet
    AlignedVector<float> window; // past input to transform

    std::array<Response, 2> responses;
    RealFft loader;
};

} // namespace wrenamp::dsp
