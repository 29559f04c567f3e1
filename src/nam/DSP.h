#pragma once

/** Neural models.

    Names in this namespace: methods like SetMaxBufferSize(), functions and variables like get_dsp() and num_frames, and
    an underscore before private and protected members. A few methods, such as process() and set_weights_(), are
    exceptions. */
namespace nam
{

/** Base class of all neural models.

    Call Reset() with the sample rate and the largest block size before the first process(). process() never allocates.
    Only one thread at a time may use a model. */
class DSP
{
public:
    /** `expected_sample_rate` is the rate that the capture was trained at, -1 when unknown. */
    DSP (int in_channels, int out_channels, double expected_sample_rate);
    virtual ~DSP() = default;

    DSP (const DSP&) = delete;
    DSP& operator= (const DSP&) = delete;

    /** Processes at least GetPrewarmSamples() samples of silence, so that the model settles. */
    virtual void prewarm();
    /** Reads NumInputChannels() and writes NumOutputChannels() channels of at most the largest block size. */
    virtual void process (float** input, float** output, int num_frames);
    /** Returns the number of samples of silence that prewarm() needs. */
    virtual int GetPrewarmSamples() { return 0; }
    virtual void Reset (double sample_rate, int max_buffer_size);
    /** Sets whether Reset() ends with prewarm(). */
    virtual void SetPrewarmOnReset (bool prewarm_on_reset);
    virtual void SetMaxBufferSize (int max_buffer_size);

    bool GetPrewarmOnReset() const { return _prewarm_on_reset; }
    int NumInputChannels() const { return _in_channels; }
    int NumOutputChannels() const { return _out_channels; }
    double GetExpectedSampleRate() const { return _expected_sample_rate; }

    // What the capture file says about levels: loudness in dB, input and output level in dBu.
    bool HasLoudness() const { return _has_loudness; }
    /** Throws when the capture file gives no loudness. */
    double GetLoudness() const;
    void SetLoudness (double loudness);
    bool HasInputLevel() const { return _has_input_level; }
    double GetInputLevel() const { return _input_level; }
    void SetInputLevel (double input_level);
    bool HasOutputLevel() const { return _has_output_level; }
    double GetOutputLevel() const { return _output_level; }
    void SetOutputLevel (double output_level);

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

/** During its lifetime, models that are created on this thread start with the given prewarm-on-reset setting. */
class ScopedPrewarmOnResetDefault
{
public:
    explicit ScopedPrewarmOnResetDefault (bool prewarm_on_reset);
    ~ScopedPrewarmOnResetDefault();

    ScopedPrewarmOnResetDefault (const ScopedPrewarmOnResetDefault&) = delete;
    ScopedPrewarmOnResetDefault& operator= (const ScopedPrewarmOnResetDefault&) = delete;

private:
    bool _previous;
};

} // namespace nam
