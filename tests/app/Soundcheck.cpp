// Tests the running program from outside:
//   wrenamp-soundcheck connect                 checks that the JACK server answers
//   wrenamp-soundcheck blocks SAMPLES          sets the block size of the JACK server
//   wrenamp-soundcheck listen                  plays a tone into the program and waits until it comes back amplified
//   wrenamp-soundcheck listen CABLE SPEAKERS   the same through two devices of a desktop's sound server
//   wrenamp-soundcheck offer PORT              like listen, but waits until the program itself connects to this port
//   wrenamp-soundcheck silence SPEAKERS        waits until these speakers are silent
//   wrenamp-soundcheck get SETTINGS PARAMETER  prints a parameter's value from a settings file
//   wrenamp-soundcheck set SETTINGS PARAMETER VALUE

#include <juce_audio_processors/juce_audio_processors.h>

#include <jack/jack.h>
#include <pulse/simple.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <complex>
#include <iostream>
#include <memory>

namespace
{

/** Plays a sine and detects whether it comes back distorted by an amplifier. */
class Tone
{
public:
    /** Takes the next recorded sample and returns the next one to play. */
    float next (float heard)
    {
        const auto wave = std::polar (1.0f, juce::MathConstants<float>::twoPi * static_cast<float> (position) / period);
        power += heard * heard;
        fundamental += heard * wave;

        if (++position == 50 * period)
        {
            // The amplifier adds overtones to the sine. A direct connection adds none.
            const auto length = static_cast<float> (position);
            const auto fundamentalPower = 2.0f * std::norm (fundamental) / length;
            isAmplified = power / length > 1.0e-5f && fundamentalPower / power < 0.95f;
            position = 0;
            power = 0.0f;
            fundamental = 0.0f;
        }
        return 0.3f * wave.imag();
    }

    std::atomic<bool> isAmplified { false };

private:
    static constexpr int period = 200;
    int position = 0;
    float power = 0.0f;
    std::complex<float> fundamental;
};

/** A client of the JACK server that is connected to the program. */
class Listener
{
public:
    ~Listener()
    {
        if (client != nullptr)
            jack_deactivate (client); // not closed: this can block for ever while other clients come and go
    }

    bool connect (const char* source = "tone")
    {
        client = jack_client_open ("listener", JackNoStartServer, nullptr);
        if (client == nullptr)
            return false;

        output = jack_port_register (client, source, JACK_DEFAULT_AUDIO_TYPE, JackPortIsOutput, 0);
        input = jack_port_register (client, "input", JACK_DEFAULT_AUDIO_TYPE, JackPortIsInput, 0);
        jack_set_process_callback (client, process, this);
        jack_set_client_registration_callback (client, watchClients, this);
        return jack_activate (client) == 0;
    }

    bool setBlocks (int numSamples)
    {
        return jack_set_buffer_size (client, static_cast<jack_nframes_t> (numSamples)) == 0;
    }

    /** Returns false when no amplifier is heard within the limit. Also returns false when a client has left the server:
        the program must keep its client, because leaving can block the JACK library for ever. */
    bool hearsAmplifier (int limitSeconds, bool mustConnect = true)
    {
        for (int tenth = 0; tenth < 10 * limitSeconds; ++tenth)
        {
            if (mustConnect && jack_port_by_name (client, "WrenAmp:out_1") != nullptr)
            {
                jack_connect (client, "listener:tone", "WrenAmp:in_1");
                jack_connect (client, "WrenAmp:out_1", "listener:input");
            }
            if (tone.isAmplified)
                return ! hasClientLeft;
            juce::Thread::sleep (100);
        }
        return false;
    }

private:
    static void watchClients (const char* name, int isRegistered, void* self)
    {
        if (isRegistered == 0 && juce::String (name) != "listener")
            static_cast<Listener*> (self)->hasClientLeft = true;
    }

    static int process (jack_nframes_t numSamples, void* self)
    {
        auto& listener = *static_cast<Listener*> (self);
        auto* playing = static_cast<float*> (jack_port_get_buffer (listener.output, numSamples));
        const auto* heard = static_cast<const float*> (jack_port_get_buffer (listener.input, numSamples));
        for (jack_nframes_t i = 0; i < numSamples; ++i)
            playing[i] = listener.tone.next (heard[i]);
        return 0;
    }

    jack_client_t* client = nullptr;
    jack_port_t* output = nullptr;
    jack_port_t* input = nullptr;
    std::atomic<bool> hasClientLeft { false };
    Tone tone;
};

constexpr int timeoutSeconds = 30;
constexpr int blocksPerSecond = 100;
using Block = std::array<float, 48000 / blocksPerSecond>;

/** A device of a sound server that supports PulseAudio clients. */
class DesktopDevice
{
public:
    DesktopDevice (pa_stream_direction_t direction, const char* name)
    {
        constexpr pa_sample_spec format { PA_SAMPLE_FLOAT32NE, 48000, 1 };
        constexpr auto any = static_cast<uint32_t> (-1);
        constexpr pa_buffer_attr size { any, 5 * sizeof (Block), 0, any, sizeof (Block) };
        stream.reset (
            pa_simple_new (nullptr, "listener", direction, name, "listener", &format, nullptr, &size, nullptr));
    }

    bool read (Block& block)
    {
        return stream && pa_simple_read (stream.get(), block.data(), sizeof (block), nullptr) >= 0;
    }
    bool write (const Block& block)
    {
        return stream && pa_simple_write (stream.get(), block.data(), sizeof (block), nullptr) >= 0;
    }

private:
    struct Close
    {
        void operator() (pa_simple* open) const { pa_simple_free (open); }
    };
    std::unique_ptr<pa_simple, Close> stream;
};

/** Does the same as Listener::hearsAmplifier() on a sound server that supports PulseAudio clients. */
bool hearsAmplifier (const char* cable, const char* speakers)
{
    DesktopDevice input (PA_STREAM_RECORD, speakers);
    DesktopDevice output (PA_STREAM_PLAYBACK, cable);
    Tone tone;
    Block block {};
    for (int i = 0; i < timeoutSeconds * blocksPerSecond && ! tone.isAmplified; ++i)
    {
        if (! input.read (block))
            return false;
        for (auto& sample : block)
            sample = tone.next (sample);
        if (! output.write (block))
            return false;
    }
    return tone.isAmplified;
}

bool hearsSilence (const char* speakers)
{
    DesktopDevice input (PA_STREAM_RECORD, speakers);
    Block block {};
    int silentBlocks = 0;
    for (int i = 0; i < timeoutSeconds * blocksPerSecond && silentBlocks < blocksPerSecond; ++i)
    {
        if (! input.read (block))
            return false;
        const auto isSilent = std::all_of (block.begin(), block.end(), [] (float x) { return std::abs (x) < 1.0e-4f; });
        silentBlocks = isSilent ? silentBlocks + 1 : 0;
    }
    return silentBlocks == blocksPerSecond;
}

juce::XmlElement* findParameter (juce::XmlElement& state, const juce::String& id)
{
    if (state.compareAttribute ("id", id))
        return &state;
    for (auto* child : state.getChildIterator())
        if (auto* found = findParameter (*child, id))
            return found;
    return nullptr;
}

/** Prints the parameter, or changes it when there is a new value. */
bool openSettings (const juce::String& path, const juce::String& id, const juce::String& newValue)
{
    juce::PropertiesFile settings (juce::File (path), {});
    juce::MemoryBlock block;
    if (! block.fromBase64Encoding (settings.getValue ("filterState")))
        return false;

    const auto state = juce::AudioProcessor::getXmlFromBinary (block.getData(), static_cast<int> (block.getSize()));
    auto* parameter = state == nullptr ? nullptr : findParameter (*state, id);
    if (parameter == nullptr)
        return false;
    if (newValue.isEmpty())
    {
        std::cout << parameter->getStringAttribute ("value") << std::endl;
        return true;
    }

    parameter->setAttribute ("value", newValue);
    juce::AudioProcessor::copyXmlToBinary (*state, block);
    settings.setValue ("filterState", block.toBase64Encoding());
    return settings.save();
}

} // namespace

int main (int argc, char** argv)
{
    const juce::ScopedJuceInitialiser_GUI framework;
    const juce::StringArray arguments (argv + 1, argc - 1);
    if (arguments[0] == "connect")
        return Listener().connect() ? 0 : 1;
    if (arguments[0] == "listen" && arguments.size() == 3)
        return hearsAmplifier (argv[2], argv[3]) ? 0 : 1;
    if (arguments[0] == "silence")
        return hearsSilence (argv[2]) ? 0 : 1;
    if (arguments[0] == "blocks")
    {
        Listener listener;
        return listener.connect() && listener.setBlocks (arguments[1].getIntValue()) ? 0 : 1;
    }
    if (arguments[0] == "listen" || arguments[0] == "offer")
    {
        const auto mustConnect = arguments[0] == "listen";
        Listener listener;
        const auto isHeard =
            listener.connect (mustConnect ? "tone" : argv[2]) && listener.hearsAmplifier (timeoutSeconds, mustConnect);
        return isHeard ? 0 : 1;
    }
    return openSettings (arguments[1], arguments[2], arguments[3]) ? 0 : 1;
}
