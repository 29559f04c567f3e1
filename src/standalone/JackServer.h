#pragma once

#include <juce_audio_devices/juce_audio_devices.h>

#include <jack/types.h>

#include <atomic>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace wrenamp
{

/** Our place on the JACK server. Whoever leaves a running server while others come and go can lock up its library for
    good, so the place is taken once and kept: at rest, without ports, nobody sees it. The server clears it away after
    the program. Any question may take for ever as well: threads that nobody has to wait for ask them, one by one.

    It tells its listeners when its shape may have changed. */
class JackServer final : public juce::ChangeBroadcaster, public std::enable_shared_from_this<JackServer>
{
public:
    /** Another client, with the ports that we can listen to or play into. */
    struct Neighbour
    {
        juce::String name;
        juce::StringArray ports; // with the client's name, as the server calls them
    };

    struct Surroundings
    {
        std::vector<Neighbour> inputs, outputs;
        double rate = 0.0;
        int blockSize = 0;
        int departures = 0; // of clients so far
    };

    /** What our own ports are connected to, and how the server plays. */
    struct Shape
    {
        double rate = 0.0;
        int blockSize = 0;
        std::vector<bool> inputs, outputs; // the connected ones

        bool operator== (const Shape&) const = default;
    };

    /** Each wish gets a port of ours; the empty ones stay unconnected. */
    struct Wishes
    {
        juce::StringArray inputs, outputs;
    };

    JackServer();

    std::future<Surroundings> look();

    struct Start
    {
        juce::String problem; // or nothing
        Shape shape;          // before anybody else moves the cables
    };

    std::future<Start> play (Wishes);
    /** For a device that plays. Nothing happens until all the wished ports are there. */
    std::future<void> plugInAgain (Wishes);
    std::future<void> rest();

    /** False as well when the server has gone meanwhile. */
    bool isPlaying() const noexcept
    {
        return plays.load (std::memory_order_relaxed) && ! hasGone.load (std::memory_order_relaxed);
    }

    Shape shape() const;

    /** Of clients so far. */
    int countDepartures() const;

    /** Whether this neighbour has left since there were so many departures, even if only for a moment: our cables went
        with it. */
    bool hasLeft (const juce::String& neighbour, int departuresBefore) const;

    /** The channels are those of the shape, which need not be the latest one. */
    void setCallback (juce::AudioIODeviceCallback*, Shape);

    std::atomic<int> inputLatency { 0 }, outputLatency { 0 }, interruptions { 0 };

private:
    template <typename Job>
    auto inTurn (Job);

    void join();
    Surroundings findNeighbours() const;
    Start begin (const Wishes&);
    Shape plugIn (const Wishes&);
    void end();
    void noticeChange();
    void measureLatency();
    void noteDeparture (const juce::String& neighbour);
    void process (int numSamples);

    std::shared_future<void> lastJob;

    // The jobs' own.
    jack_client_t* client = nullptr;
    std::shared_ptr<JackServer> stay; // for the library, which calls us as long as the client exists

    // Change only at rest.
    std::vector<jack_port_t*> inputs, outputs;
    std::vector<const float*> inputPointers;
    std::vector<float*> outputPointers;
    juce::AudioBuffer<float> rendered;

    std::atomic<bool> hasGone { false }, plays { false };
    std::mutex portsLock; // held while the library is asked, so never by the message thread

    mutable std::mutex shapeLock;
    Shape latest;
    int departures = 0;
    std::map<juce::String, int> latestDepartures; // of each client

    juce::CriticalSection callbackLock;
    juce::AudioIODeviceCallback* callback = nullptr;
    Shape heard; // by the callback
};

} // namespace wrenamp
