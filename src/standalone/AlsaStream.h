#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

#include <alsa/asoundlib.h>

#include <memory>
#include <vector>

namespace wrenamp
{

/** The input or the output of an ALSA device. If the device belongs to a sound server, each call may block, and some
    may never return. Use this class only on a thread that no other thread waits for. */
class AlsaStream
{
public:
    enum class Direction
    {
        Input,
        Output
    };

    struct Capabilities
    {
        int minChannels = 0;
        int maxChannels = 0; // a sound server reports more than it has
        bool isCard = false;
        int minBlockSize = 0;
        juce::Array<double> rates;
    };

    /** Returns an object without channels when the device cannot be opened. */
    static Capabilities capabilitiesOf (const juce::String& device, Direction);

    enum class State
    {
        Ready,
        Waiting,
        Interrupted, // by an overrun or underrun; can be started again
        Lost
    };

    AlsaStream (const juce::String& device, Direction);

    static constexpr auto unavailable = "is in use or disconnected";

    /** Returns an empty string on success, else an error message without its subject, which is the device's name. */
    juce::String open (double rate, int channels, int blockSize, int blocksAhead);

    /** Starts the stream, also after an interruption. An output starts with `blocksAhead` blocks of silence, which play
        until the first block is written. */
    [[nodiscard]] bool start();

    /** Waits up to 0.1 s until a block can be read or written. */
    State wait();

    /** Returns how many samples more than usual wait to be read from the input: the delay that has built up. */
    int numLateSamples();

    State read (juce::AudioBuffer<float>&);
    State write (const juce::AudioBuffer<float>&);

private:
    juce::String configure (double rate, int blocksAhead);
    static State stateAfter (snd_pcm_sframes_t result);

    struct Close
    {
        void operator() (snd_pcm_t* open) const { snd_pcm_close (open); }
    };

    const juce::String device;
    const Direction direction;
    std::unique_ptr<snd_pcm_t, Close> pcm;
    int numChannels = 0;
    int blockSize = 0;
    int samplesAhead = 0;
    float usualReadySamples = 0.0f; // average number of samples that wait() finds ready
    std::vector<float> interleaved;
};

} // namespace wrenamp
