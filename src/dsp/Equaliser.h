#pragma once

#include "dsp/Biquad.h"

#include <array>
#include <atomic>

namespace wrenamp::eq
{

struct Settings
{
    bool highPassOn = false;
    double highPassHz = 80.0;
    int highPassSlope = 12; // dB per octave

    double lowShelfDb = 0.0;
    double lowShelfHz = 100.0;

    struct Band
    {
        bool on = true;
        double gainDb = 0.0;
        double centreHz = 1000.0;
        double q = 1.0;

        bool operator== (const Band&) const = default;
    };
    std::array<Band, 3> bands {
        { { true, 0.0, 400.0, 1.0 }, { true, 0.0, 2500.0, 1.0 }, { false, 0.0, 3000.0, 8.0 } }
    };

    double highShelfDb = 0.0;
    double highShelfHz = 8000.0;

    bool lowPassOn = false;
    double lowPassHz = 10000.0;
    int lowPassSlope = 12;

    bool operator== (const Settings&) const = default;
};

/** The live parameter values that settings are read from. nullptr leaves a setting unchanged. */
struct Parameters
{
    using Value = const std::atomic<float>*;

    Value highPassOn = nullptr, highPassHz = nullptr, highPassSlope = nullptr;
    Value lowShelfDb = nullptr, lowShelfHz = nullptr;
    std::array<Value, 3> bandDb {}, bandHz {}, bandQ {};
    Value band3On = nullptr;
    Value highShelfDb = nullptr, highShelfHz = nullptr;
    Value lowPassOn = nullptr, lowPassHz = nullptr, lowPassSlope = nullptr;
    Value mode = nullptr;
};

/** Reads the settings from the parameters. Values that are not finite are taken from `last`. `flat` switches off the
    shelves and bands, for a device with tone controls of its own. In the guitar edition it has no effect when the mode
    is "Universal EQ". */
Settings snapshotSettings (const Parameters& live, bool bassEdition, bool flat, const Settings& last) noexcept;

/** Equaliser with a high-pass, a low-pass, two shelves and three bands. The editor also uses one to draw the curve. */
class Equaliser
{
public:
    /** Slots 0 to 3 belong to the high-pass, 4 to 7 to the low-pass, 8 to the low shelf, 9 to 11 to the bands, 12 to
        the high shelf. */
    static constexpr int numSections = 13;

    struct Section
    {
        bool enabled = false;
        dsp::BiquadCoefficients coefficients;
    };

    void prepare (double newSampleRate, int numChannels) noexcept;

    /** Call before every block. Applies changed settings: at once after silence, otherwise with a crossfade. */
    void update (const Settings& newSettings, bool afterSilence = false) noexcept;

    /** Designs all filters. With `reset` they are used at once, otherwise the next block starts a crossfade to them. */
    void designCurve (const Settings& newSettings, bool reset) noexcept;

    const Settings& getSettings() const noexcept { return settings; }
    const std::array<Section, numSections>& getSections() const noexcept { return sections; }
    double getSampleRate() const noexcept { return sampleRate; }

    /** Works in place on the prepared channels at most. New settings are crossfaded in over 20 ms. */
    void process (float* const* channels, int numChannels, int numSamples) noexcept;

    /** Clears the filter states and ends the crossfade. */
    void reset() noexcept;

private:
    /** The running filter of a section. Its coefficients leave the signal unchanged while the section is off. */
    struct Filter
    {
        dsp::BiquadCoefficients coefficients;
        std::array<dsp::BiquadState<float>, 2> states;
    };

    void designButterworth (size_t firstSlot, bool on, bool highPass, int slope, double cornerHz) noexcept;
    void startFade() noexcept;
    void endFade() noexcept;
    void run (float* samples, size_t channel, int numSamples) noexcept;
    void runFading (float* samples, size_t channel, int numSamples) noexcept;

    std::array<Section, numSections> sections;
    std::array<Filter, numSections> previous, current; // the crossfade goes from `previous` to `current`
    std::array<size_t, numSections> active {};         // indices of the sections that change the signal
    size_t numActive = 0;
    int fadeLength = 1, fadePosition = 1; // samples; equal when no crossfade is running
    bool redesigned = false;              // since the last crossfade began
    Settings settings;
    double sampleRate = 48000.0;
    int channels = 2;
};

} // namespace wrenamp::eq
