#pragma once

#include <juce_audio_devices/juce_audio_devices.h>

#include <jack/types.h>

#include <atomic>
#include <chrono>
#include <future>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace wrenamp
{

/** The program's client on the JACK server. It is never closed: jack_client_close() can block for ever while other
    clients come and go, and crashes in PipeWire 1.4 if the server has ended. A restarted server gets a new client. When
    it is not playing, the client is inactive and has no ports, so that other programs do not show it. Other calls of
    the library can block for ever as well, so they run one after the other on threads that no other thread has to wait
    for. Sends a change message when the result of setup() may have changed. */
class JackServer final : public juce::ChangeBroadcaster, public std::enable_shared_from_this<JackServer>
{
public:
    /** Another client of the server, with the ports that we can record from or play to. */
    struct Client
    {
        juce::String name;
        juce::StringArray ports; // full names, such as "system:capture_1"
    };

    struct ServerInfo
    {
        std::vector<Client> inputs, outputs;
        double rate = 0.0;
        int blockSize = 0;
        int removedPorts = 0; // result of countRemovedPorts() before the search
    };

    /** For each of our ports, the ports of other clients that it is connected to. */
    struct Connections
    {
        std::vector<juce::StringArray> inputs, outputs;
    };

    /** The server's settings and our connections. */
    struct Setup
    {
        double rate = 0.0;
        int blockSize = 0;
        int removedPorts = 0; // result of countRemovedPorts() before the connections were read
        Connections connections;
    };

    JackServer();

    /** Finds the other clients and reads the server's settings. Opens our own client if necessary. */
    std::future<ServerInfo> readServerInfo();

    struct StartResult
    {
        juce::String problem; // empty on success
        Setup setup;          // with the connections that were made at the start
    };

    /** Creates a port of ours for each of these lists and connects it. If the list is empty, it stays unconnected. */
    std::future<StartResult> play (Connections);
    /** Restores the connections of a device that is playing, as far as the requested ports exist. Returns true if the
        other clients are there, but without some of these ports. */
    std::future<bool> reconnect (Connections);
    /** Stops playing and removes our ports. */
    std::future<void> stop();

    /** Returns false also when the server has ended. */
    bool isPlaying() const noexcept
    {
        return isStarted.load (std::memory_order_relaxed) && ! hasServerEnded.load (std::memory_order_relaxed);
    }

    Setup setup() const;

    /** Returns how many ports have been removed from the server so far. */
    int countRemovedPorts() const;

    /** Returns true if one of these ports has been removed since countRemovedPorts() returned `removedBefore`, even if
        it exists again. Our connections to it are lost. */
    bool wereRemoved (const juce::StringArray& ports, int removedBefore) const;

    /** Calls back with the channels that have one of these connections, even when setup() has changed since. */
    void setCallback (juce::AudioIODeviceCallback*, Connections);

    std::atomic<int> inputLatency { 0 }, outputLatency { 0 }, interruptions { 0 };

private:
    /** Runs a job on a new thread after all previous ones. Returns a future with its result. */
    template <typename Job>
    auto enqueue (Job);

    void openClient();
    ServerInfo findOtherClients() const;
    StartResult begin (const Connections&);
    Setup connectPorts (const Connections&);
    void end();
    void noticeChange();
    void measureLatency();
    void noteRemoval (const juce::String& port);
    void process (int numSamples);

    std::shared_future<void> lastJob;

    // Used by the jobs only.
    jack_client_t* client = nullptr;
    std::chrono::steady_clock::time_point nextPortTest; // see openClient()
    std::shared_ptr<JackServer> keepAlive; // set while the client exists, because the library calls this object

    // Changed only while the client is inactive.
    std::vector<jack_port_t*> inputs, outputs;
    std::vector<const float*> inputPointers;
    std::vector<float*> outputPointers;
    juce::AudioBuffer<float> rendered;

    std::atomic<bool> hasServerEnded { false }, isStarted { false };
    std::mutex portsLock; // held during calls of the library, which can block: do not lock it on the message thread

    mutable std::mutex setupLock;
    Setup latest;
    int removedPorts = 0;
    std::map<juce::String, int> latestRemovals; // count at the latest removal of each port

    juce::CriticalSection callbackLock;
    juce::AudioIODeviceCallback* callback = nullptr;
    Connections callbackConnections;
};

} // namespace wrenamp
