#include "dsp/ReverbTank.h"

#include "dsp/BadSamples.h"

#include <algorithm>
#include <cstdint>

namespace wrenamp::reverb
{

namespace
{
// In samples at 44.1 kHz; the right side has a little more.
constexpr std::array loopLengths { 1116, 1188, 1277, 1356, 1422, 1491, 1557, 1617 };
constexpr std::array scattererLengths { 556, 441, 341, 225 };
constexpr int rightExtra = 23;

constexpr auto inputGain = 0.015f;

template <typename Filter>
void clearFilter (Filter& filter) noexcept
{
    std::fill (filter.buffer.begin(), filter.buffer.end(), 0.0f);
    filter.position = 0;
}

size_t next (size_t position, size_t length) noexcept
{
    return position + 1 == length ? 0 : position + 1;
}
} // namespace

float Tank::Loop::process (float input, float damping, float feedback) noexcept
{
    auto& stored = buffer[position];
    const auto output = stored;
    damped = dsp::withoutDenormals (output * (1.0f - damping) + damped * damping);
    stored = dsp::withoutDenormals (damped * feedback + input);
    position = next (position, buffer.size());
    return output;
}

float Tank::Scatterer::process (float input) noexcept
{
    auto& stored = buffer[position];
    const auto output = stored;
    stored = dsp::withoutDenormals (input + output * 0.5f);
    position = next (position, buffer.size());
    return output - input;
}

float Tank::Side::process (float input, float damping, float feedback) noexcept
{
    auto sum = 0.0f;
    for (auto& loop : loops)
        sum += loop.process (input, damping, feedback);
    for (auto& scatterer : scatterers)
        sum = scatterer.process (sum);
    return sum;
}

void Tank::prepare (double sampleRate)
{
    const auto resize = [sampleRate] (std::vector<float>& buffer, int length)
    {
        const auto scaled = std::int64_t { length } * static_cast<std::int64_t> (sampleRate) / 44100;
        buffer.resize (static_cast<size_t> (std::max<std::int64_t> (scaled, 1)));
    };
    for (size_t side = 0; side < sides.size(); ++side)
    {
        const auto extra = side == 0 ? 0 : rightExtra;
        for (size_t i = 0; i < loopLengths.size(); ++i)
            resize (sides[side].loops[i].buffer, loopLengths[i] + extra);
        for (size_t i = 0; i < scattererLengths.size(); ++i)
            resize (sides[side].scatterers[i].buffer, scattererLengths[i] + extra);
        clear (side);
    }
    for (auto* value : { &damping, &feedback, &ownGain, &otherGain })
        value->reset (sampleRate, 0.01);
}

void Tank::setRoom (const Room& room) noexcept
{
    damping.setTargetValue (room.damping * 0.4f);
    feedback.setTargetValue (feedbackOf (room));
    ownGain.setTargetValue (0.5f * (1.0f + room.width));
    otherGain.setTargetValue (0.5f * (1.0f - room.width));
}

void Tank::settle() noexcept
{
    for (auto* value : { &damping, &feedback, &ownGain, &otherGain })
        value->setCurrentAndTargetValue (value->getTargetValue());
}

void Tank::clear (size_t side) noexcept
{
    for (auto& loop : sides[side].loops)
    {
        clearFilter (loop);
        loop.damped = 0.0f;
    }
    for (auto& scatterer : sides[side].scatterers)
        clearFilter (scatterer);
}

void Tank::process (float* const* channels, size_t numChannels, int numSamples) noexcept
{
    for (int i = 0; i < numSamples; ++i)
    {
        const auto d = damping.getNextValue();
        const auto f = feedback.getNextValue();
        const auto own = ownGain.getNextValue();
        const auto other = otherGain.getNextValue();
        if (numChannels == 1)
        {
            channels[0][i] = own * sides[0].process (channels[0][i] * inputGain, d, f);
            continue;
        }

        const auto input = (channels[0][i] + channels[1][i]) * inputGain;
        const auto left = sides[0].process (input, d, f);
        const auto right = sides[1].process (input, d, f);
        channels[0][i] = own * left + other * right;
        channels[1][i] = own * right + other * left;
    }
}

} // namespace wrenamp::reverb
