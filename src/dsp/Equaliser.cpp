#include "dsp/Equaliser.h"

#include "dsp/BadSamples.h"
#include "dsp/MatchedFilters.h"

#include <algorithm>
#include <type_traits>
#include <utility>

namespace wrenamp::eq
{

namespace
{
template <typename Number>
void read (Number& setting, Parameters::Value live) noexcept
{
    const auto value = live == nullptr ? NAN : live->load (std::memory_order_relaxed);
    if (! std::isfinite (value))
        return;
    if constexpr (std::is_same_v<Number, bool>)
        setting = value > 0.5f;
    else
        setting = value;
}

void readSlope (int& setting, Parameters::Value live) noexcept
{
    if (live != nullptr)
        setting = dsp::cutSlope (live->load (std::memory_order_relaxed));
}

double linear (double db) noexcept
{
    return std::pow (10.0, db / 20.0);
}
} // namespace

Settings snapshotSettings (const Parameters& live, bool bassEdition, bool flat, const Settings& last) noexcept
{
    auto s = last;
    read (s.highPassOn, live.highPassOn);
    read (s.highPassHz, live.highPassHz);
    readSlope (s.highPassSlope, live.highPassSlope);
    read (s.lowShelfDb, live.lowShelfDb);
    read (s.lowShelfHz, live.lowShelfHz);
    for (size_t i = 0; i < s.bands.size(); ++i)
    {
        read (s.bands[i].gainDb, live.bandDb[i]);
        read (s.bands[i].centreHz, live.bandHz[i]);
        read (s.bands[i].q, live.bandQ[i]);
    }
    read (s.bands[2].on, live.band3On);
    read (s.highShelfDb, live.highShelfDb);
    read (s.highShelfHz, live.highShelfHz);
    read (s.lowPassOn, live.lowPassOn);
    read (s.lowPassHz, live.lowPassHz);
    readSlope (s.lowPassSlope, live.lowPassSlope);

    if (bassEdition)
    {
        s.highPassOn = s.lowPassOn = s.bands[2].on = false;
        s.bands[1].gainDb = s.bands[2].gainDb = 0.0;
        s.bands[0].centreHz = std::clamp (s.bands[0].centreHz, 200.0, 3000.0);
    }

    auto mode = 0.0;
    read (mode, live.mode);
    if (flat && (bassEdition || std::nearbyint (mode) == 0.0))
    {
        s.lowShelfDb = s.highShelfDb = 0.0;
        for (auto& band : s.bands)
            band.gainDb = 0.0;
        s.bands[2].on = false;
    }
    return s;
}

void Equaliser::prepare (double newSampleRate, int numChannels) noexcept
{
    sampleRate = newSampleRate > 0.0 ? newSampleRate : 48000.0;
    channels = numChannels >= 2 ? 2 : 1;
    designCurve (settings, true);
}

void Equaliser::designCurve (const Settings& newSettings, bool shouldReset) noexcept
{
    settings = newSettings;
    designButterworth (0, settings.highPassOn, true, settings.highPassSlope, settings.highPassHz);
    designButterworth (4, settings.lowPassOn, false, settings.lowPassSlope, settings.lowPassHz);

    sections[8] = { settings.lowShelfDb != 0.0,
                    dsp::designShelf (false, settings.lowShelfHz, sampleRate, linear (settings.lowShelfDb)) };
    for (size_t i = 0; i < settings.bands.size(); ++i)
    {
        const auto& band = settings.bands[i];
        sections[9 + i] = { band.on && band.gainDb != 0.0,
                            dsp::designPeak (band.centreHz, sampleRate, band.q, linear (band.gainDb)) };
    }
    sections[12] = { settings.highShelfDb != 0.0,
                     dsp::designShelf (true, settings.highShelfHz, sampleRate, linear (settings.highShelfDb)) };
    if (shouldReset)
        reset();
}

void Equaliser::designButterworth (size_t firstSlot, bool on, bool highPass, int slope, double cornerHz) noexcept
{
    const auto cut = dsp::designCut (highPass, slope, cornerHz, sampleRate);
    for (size_t i = 0; i < cut.sections.size(); ++i)
        sections[firstSlot + i] = { on && static_cast<int> (i) < cut.count, cut.sections[i] };
}

void Equaliser::reset() noexcept
{
    states = {};
    for (size_t i = 0; i < sections.size(); ++i)
        running[i] = sections[i].enabled;
}

void Equaliser::process (float* const* io, int numChannels, int numSamples) noexcept
{
    if (numSamples <= 0)
        return;

    const auto used = std::min (numChannels, channels);
    auto checked = false;
    for (size_t i = 0; i < sections.size(); ++i)
    {
        const auto& [enabled, coefficients] = sections[i];
        const auto wasRunning = std::exchange (running[i], enabled);
        if (! enabled && ! wasRunning)
            continue;
        if (! wasRunning)
            states[i] = {};
        for (int c = 0; ! checked && c < used; ++c)
            dsp::silenceBadSamples (io[c], numSamples);
        checked = true;

        const auto step = (enabled ? 1.0 : -1.0) / numSamples;
        for (int c = 0; c < used; ++c)
        {
            auto& state = states[i][static_cast<size_t> (c)];
            if (enabled == wasRunning)
                state.process (coefficients, io[c], numSamples);
            else
                for (int k = 0; k < numSamples; ++k)
                {
                    const double x = io[c][k], filtered = state.process (coefficients, x);
                    const auto weight = (enabled ? 0.0 : 1.0) + step * (k + 1);
                    io[c][k] = static_cast<float> (x + (filtered - x) * weight);
                }
            state.tidy();
        }
    }
}

} // namespace wrenamp::eq
