#pragma once

#include "capture/RigPlayer.h"

#include "Captures.h"

#include <algorithm>
#include <cmath>
#include <functional>

/** Devices whose captures have a known response, and functions to measure the output. */
namespace captures
{

using mossgate::nam::NamStage;
using mossgate::rigplayer::prepareCaptureModel;
using mossgate::rigplayer::RigPlayer;
using namespace wrenamp::device;

using Taps = std::vector<float>;
using Tone = DeviceLibrary::ToneControl;

/** A rig player with a device, the capture files of its pack, and the work that the program does to load them. */
struct Amp
{
    explicit Amp (double rate = 48000.0, int block = 64) : sampleRate (rate), blockSize (block)
    {
        device.kind = DeviceKind::Nam;
        player.prepare (sampleRate, blockSize, 1);
    }

    RigFile& add (const std::string& name, std::map<std::string, std::string> settings, const Taps& taps)
    {
        files[name] = taps;
        RigFile file;
        file.file = name;
        file.settings = std::move (settings);
        return device.entry.files.emplace_back (file);
    }

    /** Adds a gain knob that was captured at three steps, each with a different gain. */
    void addDial()
    {
        device.entry.controls.push_back ({ "gain", ControlRole::Gain, { "0", "4", "8" }, {}, 10 });
        add ("clean", { { "gain", "0" } }, { 1.0f });
        add ("crunch", { { "gain", "4" } }, { 2.0f });
        add ("lead", { { "gain", "8" } }, { 4.0f });
    }

    void select()
    {
        const std::shared_ptr<void> last (nullptr, [this] (void*) { whileFreeing(); });
        player.select (device,
                       [this, last] (const std::string& name)
                       {
                           const auto found = files.find (name);
                           const auto text = found == files.end() ? std::string() : captures::filter (found->second);
                           return *captures::bytes (text);
                       });
    }

    /** Does the work of the program's timer. A load is finished at once. */
    void tick()
    {
        player.activatePending();
        if (auto job = player.nextLoad())
        {
            loads.push_back (job->name);
            (void) player.install (prepareCaptureModel (std::move (*job)));
        }
    }

    std::vector<float> play (
        std::vector<float> samples, const std::function<void (int)>& beforeBlock = [] (int) {})
    {
        const auto length = static_cast<int> (samples.size());
        for (int block = 0; block * blockSize < length; ++block)
        {
            beforeBlock (block);
            auto* channel = samples.data() + block * blockSize;
            player.process (&channel, 1, std::min (blockSize, length - block * blockSize));
        }
        return samples;
    }

    float playLevel (float level) { return play (std::vector<float> (static_cast<size_t> (blockSize), level)).back(); }

    /** Returns the gain of the whole stage after all loads and fades have finished. */
    float settledGain()
    {
        for (int i = 0; i < 300; ++i)
        {
            tick();
            playLevel (0.1f);
        }
        return playLevel (0.1f) / 0.1f;
    }

    double sampleRate;
    int blockSize;
    DeviceLibrary::Device device;
    std::map<std::string, Taps> files;
    std::vector<std::string> loads;
    std::function<void()> whileFreeing = [] {}; // called when the loader of an old device is freed
    RigPlayer player;
};

/** A switch that turns on a high shelf. */
inline Tone bright()
{
    Tone control;
    control.name = "bright";
    control.reference = "off";
    control.positions = { { "off", "", 0.0, 0.0, {}, {}, 0.0, 0.0 },
                          { "on", "", 0.0, 0.0, {}, { { SectionType::HighShelf, 2000.0, 0.7, 6.0, 0.5 } }, 0.0, 0.0 } };
    return control;
}

/** A knob with measured curves: flat at 0, and 6 dB louder at 10. */
inline Tone depth()
{
    Tone control;
    control.name = "depth";
    control.sweep = 10;
    control.reference = "0";
    control.grid.points = 3;
    control.positions = { { "0", "", 0.0, 0.0, { 0.0, 0.0, 0.0 }, {}, 0.0, 0.0 },
                          { "10", "", 1.0, 0.0, { 6.0, 6.0, 6.0 }, {}, 0.0, 0.0 } };
    return control;
}

inline float largestStep (const std::vector<float>& samples)
{
    auto largest = 0.0f;
    for (size_t i = 1; i < samples.size(); ++i)
        largest = std::max (largest, std::abs (samples[i] - samples[i - 1]));
    return largest;
}

inline float peak (const std::vector<float>& samples)
{
    auto largest = 0.0f;
    for (const auto sample : samples)
        largest = std::max (largest, std::abs (sample));
    return largest;
}

} // namespace captures
