#pragma once

#include <juce_core/juce_core.h>

#include <atomic>
#include <memory>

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
    };

    /** Stay for those who outlive the server. */
    std::shared_ptr<const Facts> facts() const { return told; }

    /** What comes in now is what the player wants. */
    void acceptInput() noexcept { told->isAccepted = true; }

private:
    struct Told : Facts
    {
        std::atomic<bool> isAccepted { false };
        std::atomic<bool> isOver { false };
    };

    class Listener;

    const std::shared_ptr<Told> told;
};

} // namespace wrenamp
