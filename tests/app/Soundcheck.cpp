// Looks at the running program from outside:
//   wrenamp-soundcheck connect                 tells whether the sound server answers
//   wrenamp-soundcheck listen                  plays a tone into the program and waits until an amplifier's comes out
//   wrenamp-soundcheck get SETTINGS PARAMETER  prints the value that a settings file remembers
//   wrenamp-soundcheck set SETTINGS PARAMETER VALUE

#include <juce_audio_processors/juce_audio_processors.h>

#include <jack/jack.h>

#include <atomic>
#include <complex>
#include <iostream>

namespace
{

/** The program's neighbour on the sound server. */
class Listener
{
public:
    ~Listener()
    {
        if (client != nullptr)
            jack_client_close (client);
    }

    bool connect()
    {
        client = jack_client_open ("listener", JackNoStartServer, nullptr);
        if (client == nullptr)
            return false;

        tone = jack_port_register (client, "tone", JACK_DEFAULT_AUDIO_TYPE, JackPortIsOutput, 0);
        ear = jack_port_register (client, "ear", JACK_DEFAULT_AUDIO_TYPE, JackPortIsInput, 0);
        jack_set_process_callback (client, process, this);
        return jack_activate (client) == 0;
    }

    /** False when no amplifier is heard within the limit. The program may still be about to open its ports. */
    bool hearsAmplifier (int limitSeconds)
    {
        for (int tenth = 0; tenth < 10 * limitSeconds; ++tenth)
        {
            if (jack_port_by_name (client, "WrenAmp:out_1") != nullptr)
            {
                jack_connect (client, "listener:tone", "WrenAmp:in_1");
                jack_connect (client, "WrenAmp:out_1", "listener:ear");
            }
            if (overtones > 0.05f)
                return true;
            juce::Thread::sleep (100);
        }
        return false;
    }

private:
    static int process (jack_nframes_t numSamples, void* self)
    {
        static_cast<Listener*> (self)->process (numSamples);
        return 0;
    }

    void process (jack_nframes_t numSamples)
    {
        auto* playing = static_cast<float*> (jack_port_get_buffer (tone, numSamples));
        const auto* heard = static_cast<const float*> (jack_port_get_buffer (ear, numSamples));
        for (jack_nframes_t i = 0; i < numSamples; ++i)
        {
            const auto wave =
                std::polar (1.0f, juce::MathConstants<float>::twoPi * static_cast<float> (position) / period);
            playing[i] = 0.3f * wave.imag();
            power += heard[i] * heard[i];
            fundamental += heard[i] * wave;

            if (++position == 50 * period)
            {
                // A sine has no overtones, and what only passes it on adds none.
                const auto length = static_cast<float> (position);
                const auto alone = 2.0f * std::norm (fundamental) / length;
                overtones = power / length > 1.0e-5f ? 1.0f - alone / power : 0.0f;
                position = 0;
                power = 0.0f;
                fundamental = 0.0f;
            }
        }
    }

    static constexpr int period = 200;
    jack_client_t* client = nullptr;
    jack_port_t* tone = nullptr;
    jack_port_t* ear = nullptr;
    int position = 0;
    float power = 0.0f;
    std::complex<float> fundamental;
    std::atomic<float> overtones { 0.0f }; // their share of the power
};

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
    if (arguments[0] == "listen")
    {
        Listener listener;
        return listener.connect() && listener.hearsAmplifier (30) ? 0 : 1;
    }
    return openSettings (arguments[1], arguments[2], arguments[3]) ? 0 : 1;
}
