#pragma once

#include "dsp/Biquad.h"
#include "library/DeviceLibrary.h"

#include <array>
#include <atomic>
#include <cstdint>

namespace mossgate::rigplayer
{

/** The high-pass and the low-pass filter of a device. Each may run before or after the captures. */
class RigCutFilters
{
public:
    using FilterSpec = wrenamp::device::DeviceLibrary::FilterSpec;

    enum class Placement : std::uint16_t
    {
        None,
        BeforeCaptures,
        AfterCaptures
    };

    /** Message thread. Invalid settings mean no filter. */
    void configure (const FilterSpec& highPass, const FilterSpec& lowPass);

    /** Call only while `process` is not running. */
    void prepare (double sampleRate) noexcept;

    /** Audio thread: applies new settings. Call before `process`. */
    void update() noexcept;

    void process (Placement placement, float* const* channels, int numChannels, int numSamples) noexcept;

private:
    static constexpr int maxChannels = 2;

    /** A Butterworth filter in sections of 12 dB per octave, with one of 6 dB for an odd order. */
    struct Cascade
    {
        std::array<wrenamp::dsp::BiquadCoefficients, 4> sections;
        int count = 0;
    };

    static Cascade designCutFilter (bool highPass, int order, double cornerHz, double sampleRate) noexcept;

    struct Settings // small enough for a lock-free atomic
    {
        float hz = 0.0f;
        std::uint16_t order = 0;
        Placement placement = Placement::None;

        bool operator== (const Settings&) const = default;
    };
    static_assert (std::atomic<Settings>::is_always_lock_free);

    struct Filter
    {
        std::atomic<Settings> wanted { Settings() };
        Settings designed;
        Cascade cascade;
        std::array<std::array<wrenamp::dsp::BiquadState<double>, 4>, maxChannels> states;
    };

    static Settings settingsFrom (const FilterSpec& spec);
    void design (Filter& filter, Settings settings) noexcept;

    double rate = 48000.0;
    std::array<Filter, 2> filters; // high-pass, low-pass
};

} // namespace mossgate::rigplayer
