#include "dsp/PartitionedConvolver.h"

#include "dsp/VectorMaths.h"

#include <algorithm>

namespace wrenamp::dsp
{

namespace
{
int partsFor (int length, int start, int block) noexcept
{
    return length <= start ? 0 : (length - start + block - 1) / block;
}

/** Cuts the response from `start` on into parts and transforms each, padded to twice its length. */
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
} // namespace

bool PartitionedConvolver::SpectrumHistory::prepare (int block, int numSlots, int numChannels)
{
    if (! fft.setSize (2 * block))
        return false;

    slots = numSlots;
    newest = 0;
    for (int c = 0; c < 2; ++c)
        spectra[static_cast<size_t> (c)].assign (
            c < numChannels ? static_cast<size_t> (slots) * static_cast<size_t> (2 * block) : 0, 0.0f);
    return true;
}

void PartitionedConvolver::SpectrumHistory::advance() noexcept
{
    newest = (newest == 0 ? slots : newest) - 1;
    filled = std::min (filled + 1, slots);
}

float* PartitionedConvolver::SpectrumHistory::at (int channel, int age) noexcept
{
    const auto slot = newest + age - (newest + age < slots ? 0 : slots);
    return spectra[static_cast<size_t> (channel)].data()
           + static_cast<size_t> (slot) * static_cast<size_t> (fft.getSize());
}

bool PartitionedConvolver::prepare (int maxLength, int crossfadeSamples, int numChannels)
{
    prepared = false;
    if (maxLength > longestResponse || numChannels < 1 || numChannels > 2)
        return false;

    channels = numChannels;
    maximumLength = maxLength;
    crossfadeLength = std::max (1, crossfadeSamples);
    maxFarParts = partsFor (maxLength, farStart, farBlock);

    // One far spectrum more than there are parts: a new response also needs the sum of the block before.
    if (! nearHistory.prepare (nearBlock, nearParts, channels)
        || ! farHistory.prepare (farBlock, maxFarParts + 1, channels) || ! nearLoader.setSize (2 * nearBlock)
        || ! farLoader.setSize (2 * farBlock))
        return false;

    scratch.assign (2 * farBlock, 0.0f);
    loaderInput.assign (2 * farBlock, 0.0f);
    for (size_t c = 0; c < 2; ++c)
    {
        farWindows[c].resize (2 * farBlock);
        completeFarWindows[c].resize (2 * farBlock);
    }
    for (auto& set : sets)
    {
        set = {};
        for (auto& output : set.outputs)
        {
            output.far.resize (farBlock);
            output.farNext.resize (farBlock);
            output.farSum.resize (2 * farBlock);
        }
    }
    active = 0;
    sets[0].running = true;
    switchState.store (SwitchState::steady, std::memory_order_release);
    reset();
    prepared = true;
    return true;
}

void PartitionedConvolver::reset() noexcept
{
    if (switchState.load (std::memory_order_acquire) == SwitchState::switching)
        endSwitch();

    nearHistory.filled = farHistory.filled = 0;
    nearPosition = farPosition = 0;
    farWindowsLeft = 0;
    nearWindows = {};
    for (auto& window : farWindows)
        std::fill (window.begin(), window.end(), 0.0f);
    for (auto& output : sets[static_cast<size_t> (active)].outputs)
    {
        output.near.fill (0.0f);
        std::fill (output.far.begin(), output.far.end(), 0.0f);
    }
    startFarSum (sets[static_cast<size_t> (active)]);
}

bool PartitionedConvolver::canLoad() const noexcept
{
    return prepared && switchState.load (std::memory_order_acquire) == SwitchState::steady;
}

bool PartitionedConvolver::load (const float* response, int length)
{
    if (! canLoad())
        return false;

    auto& set = sets[static_cast<size_t> (1 - active)];
    const auto headTaps = std::clamp (length, 0, nearBlock);
    std::copy_n (response, headTaps, set.head.begin());
    std::fill (set.head.begin() + headTaps, set.head.end(), 0.0f);

    set.nearUsed = std::min (partsFor (length, nearBlock, nearBlock), nearParts);
    set.farUsed = std::min (partsFor (length, farStart, farBlock), maxFarParts);
    set.nearSpectra.assign (static_cast<size_t> (set.nearUsed) * 2 * nearBlock, 0.0f);
    set.farSpectra.assign (static_cast<size_t> (set.farUsed) * 2 * farBlock, 0.0f);
    auto* const input = loaderInput.data();
    transformParts (response, length, nearBlock, set.nearUsed, nearLoader, input, set.nearSpectra.data());
    transformParts (response, length, farStart, set.farUsed, farLoader, input, set.farSpectra.data());

    switchState.store (SwitchState::waiting, std::memory_order_release);
    return true;
}

int PartitionedConvolver::getLongestSwitch() const noexcept
{
    return crossfadeLength + (maximumLength > lengthWithPreRoll() ? preRoll : 0);
}

void PartitionedConvolver::process (float* const* io, int numSamples) noexcept
{
    if (switchState.load (std::memory_order_acquire) == SwitchState::waiting)
        beginSwitch();

    for (int start = 0; start < numSamples;)
    {
        float* const piece[] = { io[0] + start, channels == 2 ? io[1] + start : nullptr };
        auto length = std::min (numSamples - start, nearBlock - nearPosition);
        if (switchState.load (std::memory_order_relaxed) == SwitchState::switching)
            length = processSwitching (piece, length);
        else
            processSteady (piece, length);
        start += length;
    }
}

void PartitionedConvolver::processSteady (float* const* io, int numSamples) noexcept
{
    takeInput (io, numSamples);
    for (int c = 0; c < channels; ++c)
        render (sets[static_cast<size_t> (active)], c, io[c], numSamples);
    advance (numSamples);
}

void PartitionedConvolver::beginSwitch() noexcept
{
    auto& next = sets[static_cast<size_t> (1 - active)];
    next.running = true;
    crossfadePosition = 0;
    while (farWindowsLeft > 0)
        transformFar();
    startFarSum (next);

    const auto length = farStart + next.farUsed * farBlock;
    if (length > lengthWithPreRoll() && farHistory.filled >= preRoll / farBlock)
    {
        preRollLeft = preRoll;
        next.farFinished = channels; // the sums start with the next block
    }
    else
    {
        preRollLeft = 0;
        for (int part = 0; part < std::min (next.farUsed, farHistory.filled - 1); ++part)
            addFarPart (next, part, part + 1);
        for (int c = 0; c < channels; ++c)
            finishFar (next, c, &IrSet::Output::far);
        startFarSum (next);
        computeNear (next);
    }
    switchState.store (SwitchState::switching, std::memory_order_relaxed);
}

int PartitionedConvolver::processSwitching (float* const* io, int numSamples) noexcept
{
    if (preRollLeft > 0)
    {
        const auto length = std::min (numSamples, preRollLeft);
        processSteady (io, length);
        preRollLeft -= length;
        return length;
    }

    const auto length = std::min (numSamples, crossfadeLength - crossfadePosition);
    takeInput (io, length);
    auto& next = sets[static_cast<size_t> (1 - active)];
    const auto step = 1.0f / static_cast<float> (std::max (1, crossfadeLength - 1));
    for (int c = 0; c < channels; ++c)
    {
        render (sets[static_cast<size_t> (active)], c, io[c], length);
        render (next, c, scratch.data(), length);
        for (int i = 0; i < length; ++i)
        {
            const auto position = static_cast<float> (crossfadePosition + i) * step;
            const auto weight = position * position * (3.0f - 2.0f * position);
            io[c][i] = io[c][i] * (1.0f - weight) + scratch[static_cast<size_t> (i)] * weight;
        }
    }
    advance (length);

    crossfadePosition += length;
    if (crossfadePosition == crossfadeLength)
        endSwitch();
    return length;
}

void PartitionedConvolver::endSwitch() noexcept
{
    sets[static_cast<size_t> (active)].running = false;
    active = 1 - active;
    preRollLeft = 0;
    switchState.store (SwitchState::steady, std::memory_order_release);
}

void PartitionedConvolver::takeInput (const float* const* io, int numSamples) noexcept
{
    for (size_t c = 0; c < static_cast<size_t> (channels); ++c)
    {
        std::copy_n (io[c], numSamples, nearWindows[c].data() + nearBlock + nearPosition);
        std::copy_n (io[c], numSamples, farWindows[c].data() + farBlock + farPosition);
    }
}

void PartitionedConvolver::render (IrSet& set, int channel, float* output, int numSamples) noexcept
{
    const auto c = static_cast<size_t> (channel);
    const auto* const input = nearWindows[c].data() + nearBlock + nearPosition;
    convolveBlock (input, set.head.data(), nearBlock, output, numSamples);

    const auto* const near = set.outputs[c].near.data() + nearPosition;
    const auto* const far = set.outputs[c].far.data() + farPosition;
    for (int i = 0; i < numSamples; ++i)
        output[i] += near[i] + far[i];
}

void PartitionedConvolver::advance (int numSamples) noexcept
{
    nearPosition += numSamples;
    farPosition += numSamples;

    if (farWindowsLeft > 0)
        transformFar();
    for (auto& set : sets)
        if (set.running && farWindowsLeft == 0)
            workAhead (set);

    if (nearPosition == nearBlock)
    {
        nearPosition = 0;
        nearHistory.advance();
        for (int c = 0; c < channels; ++c)
        {
            auto& window = nearWindows[static_cast<size_t> (c)];
            nearHistory.fft.forward (window.data(), nearHistory.at (c, 0));
            std::copy_n (window.data() + nearBlock, nearBlock, window.data());
        }
        for (auto& set : sets)
            if (set.running)
                computeNear (set);
    }

    if (farPosition == farBlock)
    {
        farPosition = 0;
        for (size_t c = 0; c < static_cast<size_t> (channels); ++c)
        {
            std::swap (farWindows[c], completeFarWindows[c]);
            std::copy_n (completeFarWindows[c].data() + farBlock, farBlock, farWindows[c].data());
        }
        farWindowsLeft = channels;
        for (auto& set : sets)
            if (set.running)
            {
                for (auto& output : set.outputs)
                    std::swap (output.far, output.farNext);
                startFarSum (set);
            }
    }
}

void PartitionedConvolver::computeNear (IrSet& set) noexcept
{
    auto& fft = nearHistory.fft;
    for (int c = 0; c < channels; ++c)
    {
        auto& output = set.outputs[static_cast<size_t> (c)].near;
        const auto parts = std::min (set.nearUsed, nearHistory.filled);
        if (parts == 0)
        {
            output.fill (0.0f);
            continue;
        }
        std::fill_n (scratch.data(), 2 * nearBlock, 0.0f);
        const auto inARow = std::min (parts, nearHistory.slots - nearHistory.newest);
        fft.convolveAccumulate (nearHistory.at (c, 0), set.nearSpectra.data(), scratch.data(), inARow);
        fft.convolveAccumulate (nearHistory.spectra[static_cast<size_t> (c)].data(),
                                set.nearSpectra.data() + inARow * 2 * nearBlock,
                                scratch.data(),
                                parts - inARow);
        fft.inverse (scratch.data(), scratch.data());
        std::copy_n (scratch.data() + nearBlock, nearBlock, output.data());
    }
}

/** One channel at a time. */
void PartitionedConvolver::transformFar() noexcept
{
    if (farWindowsLeft == channels)
        farHistory.advance();
    --farWindowsLeft;
    farHistory.fft.forward (completeFarWindows[static_cast<size_t> (farWindowsLeft)].data(),
                            farHistory.at (farWindowsLeft, 0));
}

void PartitionedConvolver::addFarPart (IrSet& set, int part, int age) noexcept
{
    const auto* const spectrum = set.farSpectra.data() + static_cast<size_t> (part) * 2 * farBlock;
    for (int c = 0; c < channels; ++c)
        farHistory.fft.convolveAccumulate (
            farHistory.at (c, age), spectrum, set.outputs[static_cast<size_t> (c)].farSum.data());
}

void PartitionedConvolver::finishFar (IrSet& set, int channel, AlignedVector<float> IrSet::Output::*target) noexcept
{
    auto& output = set.outputs[static_cast<size_t> (channel)];
    if (set.farUsed > 0)
        farHistory.fft.inverse (output.farSum.data(), output.farSum.data());
    std::copy_n (output.farSum.data() + farBlock, farBlock, (output.*target).data());
}

void PartitionedConvolver::startFarSum (IrSet& set) noexcept
{
    for (auto& output : set.outputs)
        std::fill (output.farSum.begin(), output.farSum.end(), 0.0f);
    set.farDone = 0;
    set.farFinished = 0;
}

void PartitionedConvolver::workAhead (IrSet& set) noexcept
{
    if (set.farFinished == channels)
        return;

    // The first two near blocks of each far block are left for the way to its spectra, the last two for the way back
    // from the sums: no callback of ordinary length makes two long transforms.
    constexpr auto summing = farBlock - 4 * nearBlock;
    const auto parts = std::min (set.farUsed, farHistory.filled);
    const auto due = (parts * std::clamp (farPosition - 2 * nearBlock, 0, summing) + summing - 1) / summing;
    for (; set.farDone < due; ++set.farDone)
        addFarPart (set, set.farDone, set.farDone);

    while (set.farFinished < channels && farPosition > farBlock - (2 - set.farFinished) * nearBlock)
        finishFar (set, set.farFinished++, &IrSet::Output::farNext);
}

} // namespace wrenamp::dsp
