#pragma once

namespace nam
{

/** A neural capture that turns blocks of samples into blocks of samples.

    Reset it with the rate and the largest block before the first process; process itself never allocates. One thread
    at a time may use a model. */
class DSP
{
public:
    /** The rate is the one the capture was made for, -1 when unknown. */
    DSP (int in_channels, int out_channels, double expected_sample_rate);
    virtual ~DSP() = default;

    DSP (const DSP&) = delete;
    DSP& operator= (const DSP&) = delete;

    /** Runs silence until nothing that the model still remembers was there before. */
    virtual void prewarm();
    /** Reads NumInputChannels() and writes NumOutputChannels() channels, each no longer than the largest block. */
    virtual void process (float** input, float** output, int num_frames);
    /** How many samples of silence prewarm needs. */
    virtual int GetPrewarmSamples() { return 0; }
    virtual void Reset (double sampleRate, int maxBufferSize);
    /** Whether Reset ends with prewarm. */
    virtual void SetPrewarmOnReset (bool prewarmOnReset);
    virtual void SetMaxBufferSize (int maxBufferSize);

    bool GetPrewarmOnReset() const { return _prewarm_on_reset; }
    int NumInputChannels() const { return _in_channels; }
    int NumOutputChannels() const { return _out_channels; }
    double GetExpectedSampleRate() const { return _expected_sample_rate; }

    // What the capture file says about levels: loudness in dB, input and output level in dBu.
    bool HasLoudness() const { return _has_loudness; }
    /** Throws when the capture names none. */
    double GetLoudness() const;
    void SetLoudness (double loudness);
    bool HasInputLevel() const { return _has_input_level; }
    double GetInputLevel() const { return _input_level; }
    void SetInputLevel (double inputLevel);
    bool HasOutputLevel() const { return _has_output_level; }
    double GetOutputLevel() const { return _output_level; }
    void SetOutputLevel (double outputLevel);

protected:
    bool _has_loudness = false;
    double _loudness = 0.0;
    double _expected_sample_rate;
    bool _has_external_sample_rate = false;
    double _external_sample_rate = -1.0;
    int _max_buffer_size = 0;
    bool _prewarm_on_reset;
    int _in_channels;
    int _out_channels;
    bool _has_input_level = false;
    float _input_level = 0.0f;
    bool _has_output_level = false;
    float _output_level = 0.0f;
};

/** While it lives, models that this thread makes take the given prewarm-on-reset setting. */
class ScopedPrewarmOnResetDefault
{
public:
    explicit ScopedPrewarmOnResetDefault (bool prewarmOnReset);
    ~ScopedPrewarmOnResetDefault();

    ScopedPrewarmOnResetDefault (const ScopedPrewarmOnResetDefault&) = delete;
    ScopedPrewarmOnResetDefault& operator= (const ScopedPrewarmOnResetDefault&) = delete;

private:
    bool _previous;
};

} // namespace nam
