#include "panel/effects/ReverbDecay.h"

#include "dsp/Reverb.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numeric>
#include <vector>

namespace wrenamp
{

namespace
{

constexpr int blockLength = 300; // of each peak

} // namespace

struct ReverbDecay::Room
{
    reverb::Reverb reverb;
    reverb::Settings settings;
    bool heard = false;
    std::vector<float> left, right;
};

ReverbDecay::ReverbDecay() : room (std::make_unique<Room>())
{
    constexpr auto rate = count * blockLength / seconds;
    static_assert (rate == 48000.0);
    [[maybe_unused]] const auto ready = room->reverb.prepare (rate, 2, count * blockLength);
    jassert (ready);
}

ReverbDecay::~ReverbDecay() = default;

bool ReverbDecay::follow (int type, float decay, float preDelayMs)
{
    auto& [reverb, settings, heard, left, right] = *room;
    auto wanted = settings;
    wanted.type = type;
    wanted.mix = 100.0f;
    wanted.decay = decay;
    wanted.preDelayMs = preDelayMs;
    if (heard && wanted == settings)
        return false;
    settings = wanted;
    heard = true;

    for (auto* channel : { &left, &right })
    {
        channel->assign (static_cast<std::size_t> (count) * blockLength, 0.0f);
        channel->front() = 1.0f;
    }
    float* const channels[] = { left.data(), right.data() };
    reverb.reset();
    reverb.process (channels, 2, count * blockLength, settings);
    left.front() = 0.0f; // the click itself

    for (int i = 0; i < count; ++i)
    {
        const auto block = left.begin() + std::ptrdiff_t { i } * blockLength;
        peaks[static_cast<std::size_t> (i)] = std::accumulate (
            block, block + blockLength, 0.0f, [] (float a, float b) { return std::max (a, std::abs (b)); });
    }
    const auto loudest = std::max_element (peaks.begin(), peaks.end()) - peaks.begin();
    for (auto i = peaks.size() - 1; i > static_cast<std::size_t> (loudest); --i)
        peaks[i - 1] = std::max (peaks[i - 1], peaks[i]);
    return true;
}

} // namespace wrenamp
