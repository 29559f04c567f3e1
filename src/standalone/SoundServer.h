#pragma once

#include "standalone/InputWatch.h"

#include <atomic>
#include <memory>
#include <mutex>

namespace wrenamp
{

/** Listens to what the desktop's sound server, PulseAudio or PipeWire, tells of our sound. A thread of its own waits
   for the server; without one, nothing is known. */
class SoundServer
{
public:
    SoundServer();
    ~SoundServer();

    struct Facts
    {
        // Of the usual device; 0 stands for unknown.
        std::atomic<int> rate { 0 };
        std::atomic<int> numInputs { 0 };
        std::atomic<int> numOutputs { 0 };

        /** False while the server gives us something else in place of the guitar, which must not be heard. */
        std::atomic<bool> givesGuitar { true };

        juce::WaitableEvent areComplete { true }; // or it is no use to wait for them

        /** What we hear, or would hear; without names as long as that is unknown or must not be heard. */
        InputWatch::Inputs inputs() const
        {
            const std::scoped_lock nobodyTells (inputsLock);
            return latestInputs;
        }

    protected:
        mutable std::mutex inputsLock;
        InputWatch::Inputs latestInputs;
    };

    /** Stay for those who outlive the server. */
    std::shared_ptr<const Facts> facts() const { return told; }

    /** What comes in now is what the player wants. */
    void acceptInput() noexcept { told->isAccepted = true; }

private:
    struct Told : Facts
    {
        void setInputs (const InputWatch::Inputs& inputs)
        {
            const std::scoped_lock nobodyAsks (inputsLock);
            latestInputs = inputs;
        }

        std::atomic<bool> isAccepted { false };
        std::atomic<bool> isOver { false };
    };

    class Listener;

    const std::shared_ptr<Told> told;
};

} // namespace wrenamp
