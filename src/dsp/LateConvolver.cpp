#include "dsp/LateConvolver.h"

#include <algorithm>
#include <utility>

namespace wrenamp::dsp
{

namespace
{
// Distance between two transforms in samples, so that a callback of usual length computes only one.
constexpr int betweenTransforms = 64;
} // namespace

bool LateConvolver::prepare (int blockLength, int maxLength, int numChannels)
{
    block = blockLength;
    channels = numChannels;
    maxParts = ResponseSpectra::countParts (maxLength, 2 * block, block);
    sumStart = margin + 2 * betweenTransforms; // leaves time for the transforms of two channels
    sumEnd = block - sumStart;
    responses = {};

    // One more spectrum than parts: a response that starts at once also needs the output of the current block, which
    // depends on input that is one block older.
    const auto usedChannels = maxParts > 0 ? channels : 0;
    if (! history.prepare (block, maxParts + 1, usedChannels) || ! loader.setSize (2 * block))
        return false;

    const auto size = static_cast<size_t> (block);
    for (auto& response : responses)
        for (size_t c = 0; c < static_cast<size_t> (usedChannels); ++c)
        {
            auto& output = response.outputs[c];
            output.sum.resize (2 * size);
            output.current.resize (size);
            output.next.resize (size);
        }
    window.assign (2 * size, 0.0f);
    reset();
    return true;
}

void LateConvolver::load (size_t index, const float* response, int length)
{
    responses[index].spectra.load (response, length, 2 * block, maxParts, loader);
}

void LateConvolver::reset() noexcept
{
    position = inputSinceReset = history.filled = channelsToTransform = 0;
    for (auto& response : responses)
    {
        if (! response.isRunning)
            continue; // start() clears it
        for (auto& output : response.outputs)
            std::fill (output.current.begin(), output.current.end(), 0.0f);
        beginSum (response);
    }
}

bool LateConvolver::needsSpectra() const noexcept
{
    return maxParts > 0 && (readiness == Readiness::always || responses[0].isRunning || responses[1].isRunning);
}

/** Returns the number of past blocks with input since the reset. Rounded up, since start() may begin a block anywhere:
    the oldest block may then have input only at its end. */
int LateConvolver::countPastBlocks() const noexcept
{
    return (std::max (inputSinceReset - position, 0) + block - 1) / block;
}

int LateConvolver::start (size_t index) noexcept
{
    auto& response = responses[index];
    const auto hadSpectra = needsSpectra();
    response.isRunning = response.spectra.numParts > 0;
    if (! response.isRunning)
        return 0;

    if (inputSinceReset == 0)
    {
        reset(); // the output of this block is silence
        return 0;
    }
    beginSum (response);
    if (readiness == Readiness::always || inputSinceReset < block)
    {
        computeCurrentBlock (response);
        return 0;
    }
    if (hadSpectra) // the other response is running: keep its blocks
    {
        response.channelsFinished = channels; // nothing to compute before the next block
        return 2 * block - position;
    }
    position = history.filled = 0; // a new block begins right here
    beginBlock();
    return block;
}

void LateConvolver::stop (size_t index) noexcept
{
    responses[index].isRunning = false;
}

const float* LateConvolver::outputOf (size_t index, int channel) const noexcept
{
    const auto& response = responses[index];
    return response.isRunning ? response.outputs[static_cast<size_t> (channel)].current.data() + position : nullptr;
}

void LateConvolver::advance (int numSamples) noexcept
{
    position += numSamples;
    inputSinceReset = std::min (inputSinceReset + numSamples, (maxParts + 2) * block);
    if (needsSpectra())
    {
        if (channelsToTransform > 0 && position > margin)
            transformInput (--channelsToTransform, 0);
        for (auto& response : responses)
            if (response.isRunning && channelsToTransform == 0)
                computeNextBlock (response);
    }

    if (position < block)
        return;

    position = 0;
    beginBlock();
    for (auto& response : responses)
        if (response.isRunning)
        {
            for (auto& output : response.outputs)
                std::swap (output.current, output.next);
            beginSum (response);
        }
}

void LateConvolver::beginBlock() noexcept
{
    if (! needsSpectra())
    {
        history.filled = channelsToTransform = 0;
        return;
    }
    history.advance();
    channelsToTransform = channels;
}

void LateConvolver::beginSum (Response& response) const noexcept
{
    for (auto& output : response.outputs)
        std::fill (output.sum.begin(), output.sum.end(), 0.0f);
    response.partsSummed = response.channelsFinished = 0;
}

/** Computes at once what is otherwise computed during the block before. */
void LateConvolver::computeCurrentBlock (Response& response) noexcept
{
    while (channelsToTransform > 0)
        transformInput (--channelsToTransform, 0);
    for (int part = 0; part < std::min (response.spectra.numParts, history.filled - 1); ++part)
        addPart (response, part, part + 1);
    for (int c = 0; c < channels; ++c)
    {
        auto& output = response.outputs[static_cast<size_t> (c)];
        finishSum (output, output.current);
    }
    beginSum (response);
}

/** Does the work for the next block that is due by now. From `margin` on, advance() transforms the input of the last
    complete block, one channel per call. From `sumStart` to `sumEnd`, the products of the parts are added at an even
    pace. The inverse transforms follow, one channel at a time. */
void LateConvolver::computeNextBlock (Response& response) noexcept
{
    if (response.channelsFinished == channels)
        return;

    for (const auto due = countPartsDue (response); response.partsSummed < due; ++response.partsSummed)
    {
        // A response that has started on demand still needs the spectra of earlier blocks.
        for (; history.filled <= response.partsSummed; ++history.filled)
            for (int c = 0; c < channels; ++c)
                transformInput (c, history.filled);
        addPart (response, response.partsSummed, response.partsSummed);
    }
    while (response.channelsFinished < channels && position > sumEnd + response.channelsFinished * betweenTransforms)
    {
        auto& output = response.outputs[static_cast<size_t> (response.channelsFinished++)];
        finishSum (output, output.next);
    }
}

/** Returns how many parts must be added to the sum by now. */
int LateConvolver::countPartsDue (const Response& response) const noexcept
{
    const auto parts = std::min (response.spectra.numParts, countPastBlocks());
    const auto elapsed = std::clamp (position, sumStart, sumEnd) - sumStart;
    const auto length = sumEnd - sumStart;
    return (parts * elapsed + length - 1) / length; // rounded up
}

void LateConvolver::addPart (Response& response, int part, int age) noexcept
{
    for (int c = 0; c < channels; ++c)
        history.fft.convolveAccumulate (
            history.at (c, age), response.spectra.at (part), response.outputs[static_cast<size_t> (c)].sum.data());
}

/** Transforms the sum back. Only the second half of the result is valid: the convolution is circular, so the first half
    also contains its end. */
void LateConvolver::finishSum (Output& output, AlignedVector<float>& target) noexcept
{
    history.fft.inverse (output.sum.data(), output.sum.data());
    std::copy_n (output.sum.data() + block, block, target.data());
}

/** Puts the spectrum of an earlier block, together with the block before it, into the history. */
void LateConvolver::transformInput (int channel, int age) noexcept
{
    past[static_cast<size_t> (channel)].copy (
        static_cast<size_t> (position + (age + 2) * block - 1), window.data(), window.size());
    history.fft.forward (window.data(), history.at (channel, age));
}

} // namespace wrenamp::dsp
