#include "dsp/LateConvolver.h"

#include <algorithm>
#include <utility>

namespace wrenamp::dsp
{

namespace
{
// Other work is done between two transforms, so that no callback of ordinary length makes two of them.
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
    responses = {};
    if (! fft.setSize (2 * block) || ! loader.setSize (2 * block))
        return false;

    // One spectrum more than there are parts: a response that starts at once also needs the sum of the block before.
    slots = maxParts + 1;
    const auto size = static_cast<size_t> (block);
    for (size_t c = 0; c < 2; ++c)
    {
        const auto isUsed = maxParts > 0 && c < static_cast<size_t> (channels);
        spectra[c].assign (isUsed ? static_cast<size_t> (slots) * 2 * size : 0, 0.0f);
        for (auto& response : responses)
        {
            auto& output = response.outputs[c];
            output.now.assign (isUsed ? size : 0, 0.0f);
            output.next.assign (isUsed ? size : 0, 0.0f);
            output.sum.assign (isUsed ? 2 * size : 0, 0.0f);
        }
    }
    window.assign (2 * size, 0.0f);
    loaderInput.assign (2 * size, 0.0f);
    latestSlot = 0;
    setSounding (responses[0], false);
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
    position = heard = known = awaiting = 0;
    for (auto& response : responses)
    {
        for (auto& output : response.outputs)
            std::fill (output.now.begin(), output.now.end(), 0.0f);
        startSum (response);
    }
}

void LateConvolver::setSounding (Response& response, bool shouldSound) noexcept
{
    response.sounds = shouldSound && response.parts > 0;
    needsSpectra = maxParts > 0 && (readiness == Readiness::always || responses[0].sounds || responses[1].sounds);
}

/** Complete ones, except for the first. */
int LateConvolver::countBlocksHeard() const noexcept
{
    return (std::max (heard - position, 0) + block - 1) / block;
}

int LateConvolver::start (size_t index) noexcept
{
    auto& response = responses[index];
    const auto neededSpectra = needsSpectra;
    setSounding (response, true);
    if (! response.sounds)
        return 0;

    startSum (response);
    if (readiness == Readiness::onDemand && heard >= block)
    {
        if (neededSpectra)
        {
            response.finished = channels; // the sums start with the next block
            return 2 * block - position;
        }
        position = known = 0;
        startBlock();
        return block;
    }

    while (awaiting > 0)
        transform (--awaiting, 0);
    for (int part = 0; part < std::min (response.parts, known - 1); ++part)
        addPart (response, part, part + 1);
    for (int c = 0; c < channels; ++c)
        finish (response, c, &Response::Output::now);
    startSum (response);
    return 0;
}

void LateConvolver::stop (size_t index) noexcept
{
    setSounding (responses[index], false);
}

const float* LateConvolver::soundOf (size_t index, int channel) const noexcept
{
    const auto& response = responses[index];
    return response.sounds ? response.outputs[static_cast<size_t> (channel)].now.data() + position : nullptr;
}

void LateConvolver::advance (int numSamples) noexcept
{
    position += numSamples;
    heard = std::min (heard + numSamples, (maxParts + 2) * block);
    if (needsSpectra)
    {
        if (awaiting > 0 && position > margin)
            transform (--awaiting, 0);
        for (auto& response : responses)
            if (response.sounds && awaiting == 0)
                workAhead (response);
    }

    if (position < block)
        return;

    position = 0;
    startBlock();
    for (auto& response : responses)
        if (response.sounds)
        {
            for (auto& output : response.outputs)
                std::swap (output.now, output.next);
            startSum (response);
        }
}

void LateConvolver::startBlock() noexcept
{
    if (! needsSpectra)
    {
        known = awaiting = 0;
        return;
    }
    latestSlot = (latestSlot == 0 ? slots : latestSlot) - 1;
    known = std::min (known + 1, slots);
    awaiting = channels;
}

void LateConvolver::startSum (Response& response) const noexcept
{
    for (auto& output : response.outputs)
        std::fill (output.sum.begin(), output.sum.end(), 0.0f);
    response.summed = response.finished = 0;
}

void LateConvolver::workAhead (Response& response) noexcept
{
    if (response.finished == channels)
        return;

    // The way to the spectra comes first, the way back from the sums last.
    const auto atEnds = margin + 2 * betweenTransforms;
    const auto summing = block - 2 * atEnds;
    const auto parts = std::min (response.parts, std::max (known, countBlocksHeard()));
    const auto due = (parts * std::clamp (position - atEnds, 0, summing) + summing - 1) / summing;
    for (; response.summed < due; ++response.summed)
    {
        for (; known <= response.summed; ++known)
            for (int c = 0; c < channels; ++c)
                transform (c, known);
        addPart (response, response.summed, response.summed);
    }

    while (response.finished < channels && position > block - margin - (2 - response.finished) * betweenTransforms)
        finish (response, response.finished++, &Response::Output::next);
}

void LateConvolver::addPart (Response& response, int part, int age) noexcept
{
    const auto* const spectrum = response.spectra.data() + static_cast<size_t> (part) * 2 * static_cast<size_t> (block);
    for (int c = 0; c < channels; ++c)
        fft.convolveAccumulate (spectrumAt (c, age), spectrum, response.outputs[static_cast<size_t> (c)].sum.data());
}

void LateConvolver::finish (Response& response, int channel, AlignedVector<float> Response::Output::*target) noexcept
{
    auto& output = response.outputs[static_cast<size_t> (channel)];
    fft.inverse (output.sum.data(), output.sum.data());
    std::copy_n (output.sum.data() + block, block, (output.*target).data());
}

float* LateConvolver::spectrumAt (int channel, int age) noexcept
{
    const auto slot = latestSlot + age - (latestSlot + age < slots ? 0 : slots);
    return spectra[static_cast<size_t> (channel)].data() + static_cast<size_t> (slot) * 2 * static_cast<size_t> (block);
}

void LateConvolver::transform (int channel, int age) noexcept
{
    past[static_cast<size_t> (channel)].copy (
        static_cast<size_t> (position + (age + 2) * block - 1), window.data(), window.size());
    fft.forward (window.data(), spectrumAt (channel, age));
}

} // namespace wrenamp::dsp
