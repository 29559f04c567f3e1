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

void Equaliser::update (const Settings& newSettings) noexcept
{
    if (settings != newSettings)
        designCurve (newSettings, false);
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

    struct Active
    {
        const dsp::BiquadCoefficients* coefficients;
        std::array<dsp::BiquadState<float>, 2>* states;
        double weight, step; // 1 and 0, but for a section that is being switched
    };
    std::array<Active, numSections> active;
    size_t numActive = 0;
    for (size_t i = 0; i < sections.size(); ++i)
    {
        const auto enabled = sections[i].enabled, wasRunning = std::exchange (running[i], enabled);
        if (! enabled && ! wasRunning)
            continue;
        if (! wasRunning)
            states[i] = {};
        active[numActive++] = { &sections[i].coefficients,
                                &states[i],
                                wasRunning ? 1.0 : 0.0,
                                (static_cast<double> (enabled) - static_cast<double> (wasRunning)) / numSamples };
    }
    if (numActive == 0)
        return;

    for (size_t c = 0; c < static_cast<size_t> (std::min (numChannels, channels)); ++c)
    {
        dsp::silenceBadSamples (io[c], numSamples);

        // Sample by sample through all sections: a section has to wait for its own last result, but not for the others.
        for (int k = 0; k < numSamples; ++k)
        {
            auto sample = io[c][k];
            for (size_t i = 0; i < numActive; ++i)
            {
                const auto& section = active[i];
                const auto filtered = (*section.states)[c].process (*section.coefficients, sample);
                const auto weight = section.weight + section.step * (k + 1);
                sample = static_cast<float> (sample + (filtered - sample) * weight);
            }
            io[c][k] = sample;
        }
        for (size_t i = 0; i < numActive; ++i)
            (*active[i].states)[c].tidy();
    }
}

} // namespace wrenamp::eq
