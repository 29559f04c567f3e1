#pragma once

#include "standalone/InputWatch.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace wrenamp
{

/** Reads from the desktop's sound server, PulseAudio or PipeWire, which devices our streams use. A thread of its
    own waits for the server. Without a server, the devices stay unknown. */
class SoundServer
{
public:
    SoundServer();
    ~SoundServer();

    struct DeviceInfo
    {
        // Properties of the devices that our streams use, or would use; 0 if unknown.
        std::atomic<int> rate { 0 };
        std::atomic<int> numInputs { 0 };
        std::atomic<int> numOutputs { 0 };

        /** False while the server delivers another input in place of the guitar. It must then be muted. */
        std::atomic<bool> hasGuitar { true };

        juce::WaitableEvent isComplete { true }; // also signalled if there is no server or it does not answer

        /** Returns the server's inputs. All names are empty while they are unknown or the input must be muted. */
        InputWatch::Inputs inputs() const
        {
            const std::scoped_lock lock (inputsLock);
            return latestInputs;
        }

    protected:
        mutable std::mutex inputsLock;
        InputWatch::Inputs latestInputs;
    };

    /** Remains valid after this object is destroyed. */
    std::shared_ptr<const DeviceInfo> deviceInfo() const { return sharedInfo; }

    /** Call when the player has just chosen the current input. */
    void acceptInput() noexcept { sharedInfo->isAccepted = true; }

private:
    struct SharedInfo : DeviceInfo
    {
        void setInputs (const InputWatch::Inputs& inputs)
        {
            const std::scoped_lock lock (inputsLock);
            latestInputs = inputs;
        }

        std::atomic<bool> isAccepted { false };
        std::atomic<bool> isOver { false };
    };

    class Listener;

    const std::shared_ptr<SharedInfo> sharedInfo;
};

} // namespace wrenamp
