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

int partsFor (int length, int start, int partLength) noexcept
{
    return length <= start ? 0 : (length - start + partLength - 1) / partLength;
}

void transformParts (
    const float* response, int length, int start, int numParts, RealFft& fft, float* input, float* spectra)
{
    const auto size = fft.getSize();
    for (int part = 0; part < numParts; ++part)
    {
        const auto from = start + part * size / 2;
        const auto taps = std::clamp (length - from, 0, size / 2);
        std::copy_n (response + from, taps, input);
        std::fill (input + taps, input + size, 0.0f);
        fft.forward (input, spectra + static_cast<size_t> (part) * static_cast<size_t> (size));
    }
}

bool LateConvolver::prepare (int blockLength, int maxLength, int numChannels)
{
    block = blockLength;
    channels = numChannels;
    maxParts = partsFor (maxLength, 2 * block, block);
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
            output.now.resize (size);
            output.next.resize (size);
            output.sum.resize (2 * size);
        }
    window.assign (2 * size, 0.0f);
    loaderInput.assign (2 * size, 0.0f);
    reset();
    return true;
}

void LateConvolver::load (size_t index, const float* response, int length)
{
    auto& loaded = responses[index];
    loaded.parts = std::min (partsFor (length, 2 * block, block), maxParts);
    loaded.spectra.assign (static_cast<size_t> (loaded.parts) * 2 * static_cast<size_t> (block), 0.0f);
    transformParts (response, length, 2 * block, loaded.parts, loader, loaderInput.data(), loaded.spectra.data());
}

void LateConvolver::reset() noexcept
{
    position = inputSinceReset = history.filled = channelsToTransform = 0;
    for (auto& response : responses)
    {
        for (auto& output : response.outputs)
            std::fill (output.now.begin(), output.now.end(), 0.0f);
        startSum (response);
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
    const auto neededSpectra = needsSpectra();
    response.isRunning = response.parts > 0;
    if (! response.isRunning)
        return 0;

    startSum (response);
    if (inputSinceReset == 0)
        return 0; // the output of this block is silence
    if (readiness == Readiness::onDemand && inputSinceReset >= block)
    {
        if (neededSpectra) // the other response is running: keep its blocks
        {
            response.channelsFinished = channels; // nothing to compute before the next block
            return 2 * block - position;
        }
        position = history.filled = 0; // the next block begins right here
        startBlock();
        return block;
    }

    // Compute the output of the current block, which is otherwise done during the block before.
    while (channelsToTransform > 0)
        transform (--channelsToTransform, 0);
    for (int part = 0; part < std::min (response.parts, history.filled - 1); ++part)
        addPart (response, part, part + 1);
    for (int c = 0; c < channels; ++c)
        finish (response, c, &Response::Output::now);
    startSum (response);
    return 0;
}

void LateConvolver::stop (size_t index) noexcept
{
    responses[index].isRunning = false;
}

const float* LateConvolver::outputOf (size_t index, int channel) const noexcept
{
    const auto& response = responses[index];
    return response.isRunning ? response.outputs[static_cast<size_t> (channel)].now.data() + position : nullptr;
}

/** Computes the output of the next block in the course of the current one. From `margin` on, the latest input is
    transformed, one channel per call. From `sumStart` to `sumEnd`, the parts are summed up at an even pace. The inverse
    transforms follow, one channel at a time. */
void LateConvolver::advance (int numSamples) noexcept
{
    position += numSamples;
    inputSinceReset = std::min (inputSinceReset + numSamples, (maxParts + 2) * block);
    if (needsSpectra())
    {
        if (channelsToTransform > 0 && position > margin)
            transform (--channelsToTransform, 0);
        for (auto& response : responses)
            if (response.isRunning && channelsToTransform == 0)
                workAhead (response);
    }

    if (position < block)
        return;

    position = 0;
    startBlock();
    for (auto& response : responses)
        if (response.isRunning)
        {
            for (auto& output : response.outputs)
                std::swap (output.now, output.next);
            startSum (response);
        }
}

void LateConvolver::startBlock() noexcept
{
    if (! needsSpectra())
    {
        history.filled = channelsToTransform = 0;
        return;
    }
    history.advance();
    channelsToTransform = channels;
}

void LateConvolver::startSum (Response& response) const noexcept
{
    for (auto& output : response.outputs)
        std::fill (output.sum.begin(), output.sum.end(), 0.0f);
    response.partsSummed = response.channelsFinished = 0;
}

/** Returns how many parts must be summed up by now. */
int LateConvolver::countPartsDue (const Response& response) const noexcept
{
    const auto parts = std::min (response.parts, countPastBlocks());
    const auto elapsed = std::clamp (position, sumStart, sumEnd) - sumStart;
    const auto length = sumEnd - sumStart;
    return (parts * elapsed + length - 1) / length; // rounded up
}

void LateConvolver::workAhead (Response& response) noexcept
{
    if (response.channelsFinished == channels)
        return;

    for (const auto due = countPartsDue (response); response.partsSummed < due; ++response.partsSummed)
    {
        transformUpTo (response.partsSummed);
        addPart (response, response.partsSummed, response.partsSummed);
    }
    while (response.channelsFinished < channels && position > sumEnd + response.channelsFinished * betweenTransforms)
        finish (response, response.channelsFinished++, &Response::Output::next);
}

/** Adds the missing spectra of earlier blocks to the history, for a response that has started on demand. */
void LateConvolver::transformUpTo (int age) noexcept
{
    for (; history.filled <= age; ++history.filled)
        for (int c = 0; c < channels; ++c)
            transform (c, history.filled);
}

void LateConvolver::addPart (Response& response, int part, int age) noexcept
{
    const auto* const spectrum = response.spectra.data() + static_cast<size_t> (part) * 2 * static_cast<size_t> (block);
    for (int c = 0; c < channels; ++c)
        history.fft.convolveAccumulate (
            history.at (c, age), spectrum, response.outputs[static_cast<size_t> (c)].sum.data());
}

void LateConvolver::finish (Response& response, int channel, AlignedVector<float> Response::Output::*target) noexcept
{
    auto& output = response.outputs[static_cast<size_t> (channel)];
    history.fft.inverse (output.sum.data(), output.sum.data());
    std::copy_n (output.sum.data() + block, block, (output.*target).data());
}

void LateConvolver::transform (int channel, int age) noexcept
{
    past[static_cast<size_t> (channel)].copy (
        static_cast<size_t> (position + (age + 2) * block - 1), window.data(), window.size());
    history.fft.forward (window.data(), history.at (channel, age));
}

} // namespace wrenamp::dsp
