#include "nam/DSP.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace nam
{

namespace
{
thread_local bool prewarmOnResetDefault = true;
}

DSP::DSP (int in_channels, int out_channels, double expected_sample_rate)
    : _expected_sample_rate (expected_sample_rate),
      _prewarm_on_reset (prewarmOnResetDefault),
      _in_channels (in_channels),
      _out_channels (out_channels)
{
    if (in_channels <= 0 || out_channels <= 0)
        throw std::runtime_error ("Channel counts must be positive");
}

void DSP::prewarm()
{
    if (_max_buffer_size == 0)
        SetMaxBufferSize (4096);

    const auto needed = GetPrewarmSamples();
    if (needed == 0)
        return;

    const auto chunk = std::max (1, _max_buffer_size);
    const auto channelsOfSilence = [chunk] (int channels)
    {
        return std::vector<std::vector<float>> (static_cast<std::size_t> (channels),
                                                std::vector<float> (static_cast<std::size_t> (chunk)));
    };
    auto input = channelsOfSilence (_in_channels);
    auto output = channelsOfSilence (_out_channels);

    std::vector<float*> inputs;
    std::vector<float*> outputs;
    for (auto& channel : input)
        inputs.push_back (channel.data());
    for (auto& channel : output)
        outputs.push_back (channel.data());

    for (long long done = 0; done < needed; done += chunk)
        process (inputs.data(), outputs.data(), chunk);
}

void DSP::process (float** input, float** output, int num_frames)
{
    for (int channel = 0; channel < _out_channels; ++channel)
    {
        if (channel < _in_channels)
            std::copy_n (input[channel], num_frames, output[channel]);
        else
            std::fill_n (output[channel], num_frames, 0.0f);
    }
}

void DSP::Reset (double sampleRate, int maxBufferSize)
{
    _external_sample_rate = sampleRate;
    _has_external_sample_rate = true;
    SetMaxBufferSize (maxBufferSize);

    if (_prewarm_on_reset)
        prewarm();
}

void DSP::SetPrewarmOnReset (bool prewarmOnReset)
{
    _prewarm_on_reset = prewarmOnReset;
}

void DSP::SetMaxBufferSize (int maxBufferSize)
{
    _max_buffer_size = maxBufferSize;
}

double DSP::GetLoudness() const
{
    if (! _has_loudness)
        throw std::runtime_error ("Asked for loudness of a model that doesn't know how loud it is!");
    return _loudness;
}

void DSP::SetLoudness (double loudness)
{
    _loudness = loudness;
    _has_loudness = true;
}

void DSP::SetInputLevel (double inputLevel)
{
    _input_level = static_cast<float> (inputLevel);
    _has_input_level = true;
}

void DSP::SetOutputLevel (double outputLevel)
{
    _output_level = static_cast<float> (outputLevel);
    _has_output_level = true;
}

ScopedPrewarmOnResetDefault::ScopedPrewarmOnResetDefault (bool prewarmOnReset) : _previous (prewarmOnResetDefault)
{
    prewarmOnResetDefault = prewarmOnReset;
}

ScopedPrewarmOnResetDefault::~ScopedPrewarmOnResetDefault()
{
    prewarmOnResetDefault = _previous;
}

} // namespace nam
