#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

#include <alsa/asoundlib.h>

#include <memory>
#include <vector>

namespace wrenamp
{

/** One direction of an ALSA device. Behind it there may be a sound server, for which any call may wait, some of them
   for ever; so all of them belong to a thread that nobody waits for. */
class AlsaStream
{
public:
    enum class Direction
    {
        Input,
        Output
    };

    struct Abilities
    {
        int minChannels = 0;
        int maxChannels = 0; // a sound server claims more than there are
        bool isCard = false;
        int smallestBlock = 0;
        juce::Array<double> rates;
    };

    /** Without channels when the device cannot be had. */
    static Abilities abilitiesOf (const juce::String& device, Direction);

    enum class State
    {
        Ready,
        Waiting,
        Interrupted, // plays on after a restart
        Lost
    };

    AlsaStream (const juce::String& device, Direction);

    static constexpr auto unavailable = "is in use or not there";

    /** Nothing, or why it cannot play, to be read after the device's name. */
    juce::String open (double rate, int channels, int blockSize, int blocksAhead);

    /** Also after an interruption. An output begins with silence, so that it still plays when the next block comes. */
    [[nodiscard]] bool start();

    /** Waits a moment for a block to read, or for the room to write one. */
    State wait();

    /** How much waits to be read beyond what usually comes in at once. */
    int numLate();

    State read (juce::AudioBuffer<float>&);
    State write (const juce::AudioBuffer<float>&);

private:
    juce::String set (double rate, int blocksAhead);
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
    float usualDelivery = 0.0f;
    std::vector<float> interleaved;
};

} // namespace wrenamp
