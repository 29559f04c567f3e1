#include "standalone/AlsaDevice.h"

#include "standalone/SoundChoice.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <optional>
#include <thread>
#include <utility>

namespace wrenamp
{
namespace
{

using Clock = std::chrono::steady_clock;

// How long the message thread waits for a device to open or close. Together with the wait in
// AlsaDevices::createDevice(), the window does not respond for up to half a second.
constexpr int openTimeoutMs = 150;
constexpr int closeTimeoutMs = 100;

} // namespace

/** The streams and buffers of the device's thread. The thread and the device share this object, so that either of
    them can end first. */
class AlsaDevice::Session
{
public:
    explicit Session (const AlsaDevice& device)
        : description (device.description), rate (device.rate), blockSize (device.blockSize)
    {
        if (! device.activeInputs.isZero())
            prepare (input, inputs, AlsaStream::Direction::Input, description.input, device.activeInputs);
        if (! device.activeOutputs.isZero())
            prepare (output, outputs, AlsaStream::Direction::Output, description.output, device.activeOutputs);

        for (int channel = 0; channel < inputs.getNumChannels(); ++channel)
            if (device.activeInputs[channel])
                inputPointers.push_back (inputs.getReadPointer (channel));
        for (int channel = 0; channel < outputs.getNumChannels(); ++channel)
            if (device.activeOutputs[channel])
                outputPointers.push_back (outputs.getWritePointer (channel));
    }

    void run()
    {
        problem = open (input.get(), inputs, description.input);
        if (problem.isEmpty())
            problem = open (output.get(), outputs, description.output);
        opened.signal();

        if (problem.isEmpty())
            play();
        isOver = true;
        input.reset();
        output.reset();
        closed.signal();
    }

    /** Returns why the device could not be opened. Returns an empty string on success, and also when opening takes
        longer than the wait: if it fails later, `isOver` is set. */
    juce::String waitForProblem() const { return opened.wait (openTimeoutMs) ? problem : juce::String(); }

    void setCallback (juce::AudioIODeviceCallback* newCallback)
    {
        const juce::ScopedLock lock (callbackLock);
        callback = newCallback;
    }

    void end()
    {
        shouldEnd = true;
        closed.wait (closeTimeoutMs);
    }

    std::atomic<bool> isOver { false };
    std::atomic<int> interruptions { 0 };

private:
    using State = AlsaStream::State;
    using Endpoint = Description::Endpoint;

    void prepare (std::unique_ptr<AlsaStream>& stream,
                  juce::AudioBuffer<float>& buffer,
                  AlsaStream::Direction direction,
                  const Endpoint& endpoint,
                  const juce::BigInteger& active)
    {
        stream = std::make_unique<AlsaStream> (endpoint.id, direction);
        buffer.setSize (std::max (endpoint.minChannels, active.getHighestBit() + 1), blockSize);
        buffer.clear();
    }

    juce::String open (AlsaStream* stream, const juce::AudioBuffer<float>& buffer, const Endpoint& endpoint) const
    {
        const auto error = stream == nullptr
                               ? juce::String()
                               : stream->open (rate, buffer.getNumChannels(), blockSize, description.blocksAhead);
        return error.isEmpty() ? error : describeProblem (endpoint.name, error);
    }

    void play()
    {
        auto isRunning = startInput() && startOutput();
        while (isRunning && ! shouldEnd)
            isRunning = playBlock();
    }

    [[nodiscard]] bool startInput() { return input == nullptr || input->start(); }

    /** Drops input that is late, so that the latency does not grow. */
    void catchUp()
    {
        while (input != nullptr && input->numLateSamples() >= blockSize)
            if (input->read (inputs) != State::Ready)
                break;
        lateBlocks = 0;
    }

    /** Returns true when the input has been late for a quarter of a second. Some sound servers store the input while
        this thread is held up, and would then deliver everything late from that time on. */
    [[nodiscard]] bool staysLate()
    {
        lateBlocks = input != nullptr && input->numLateSamples() >= blockSize ? lateBlocks + 1 : 0;
        return lateBlocks * blockSize > rate / 4.0;
    }

    /** Drops late input first, so that the latency after an interruption is the same as before. */
    [[nodiscard]] bool startOutput()
    {
        catchUp();
        return output == nullptr || output->start();
    }

    [[nodiscard]] bool playBlock()
    {
        if (const auto state = input == nullptr ? State::Ready : input->wait(); state != State::Ready)
            return recover (state, [this] { return startInput(); });
        if (const auto state = output == nullptr ? State::Ready : output->wait(); state != State::Ready)
            return recover (state, [this] { return startOutput(); });
        if (staysLate())
            catchUp();
        if (const auto state = input == nullptr ? State::Ready : input->read (inputs); state != State::Ready)
            return recover (state, [this] { return startInput(); });
        if (description.hasGuitar != nullptr && ! *description.hasGuitar)
            inputs.clear();
        {
            const juce::ScopedLock lock (callbackLock);
            outputs.setNotClear(); // the callback writes through pointers, which the buffer does not notice
            if (callback != nullptr)
                callback->audioDeviceIOCallbackWithContext (inputPointers.data(),
                                                            static_cast<int> (inputPointers.size()),
                                                            outputPointers.data(),
                                                            static_cast<int> (outputPointers.size()),
                                                            blockSize,
                                                            {});
            else
                outputs.clear();
        }
        interruptedSince.reset();
        const auto state = output == nullptr ? State::Ready : output->write (outputs);
        return state == State::Ready || recover (state, [this] { return startOutput(); });
    }

    template <typename Restart>
    bool recover (State state, const Restart& restart)
    {
        if (state != State::Interrupted)
            return state != State::Lost;
        interruptions.fetch_add (1, std::memory_order_relaxed);

        // When the sound server is gone, each restart fails with another interruption. Give up after a second.
        const auto now = Clock::now();
        if (! interruptedSince)
            interruptedSince = now;
        else
            std::this_thread::sleep_for (std::chrono::milliseconds (1));
        return now - *interruptedSince < std::chrono::seconds (1) && restart();
    }

    const Description description;
    const double rate;
    const int blockSize;
    std::unique_ptr<AlsaStream> input, output;
    juce::AudioBuffer<float> inputs, outputs;
    std::vector<const float*> inputPointers;
    std::vector<float*> outputPointers;

    std::optional<Clock::time_point> interruptedSince;
    int lateBlocks = 0; // how many blocks in a row were late
    juce::String problem;
    juce::WaitableEvent opened { true }, closed { true };
    std::atomic<bool> shouldEnd { false };
    juce::CriticalSection callbackLock;
    juce::AudioIODeviceCallback* callback = nullptr;
};

AlsaDevice::AlsaDevice (Description deviceDescription)
    : AudioIODevice (
        deviceDescription.output.name.isEmpty() ? deviceDescription.input.name : deviceDescription.output.name, "ALSA"),
      description (std::move (deviceDescription)),
      rate (description.defaultRate)
{
}

AlsaDevice::~AlsaDevice()
{
    close();
}

juce::Array<int> AlsaDevice::getAvailableBufferSizes()
{
    juce::Array<int> sizes;
    for (auto size = 16; size <= 8192; size += size < 64 ? 16 : std::max (32, juce::nextPowerOfTwo (size + 1) / 16))
        if (size >= description.minBlockSize)
            sizes.add (size);
    return sizes;
}

int AlsaDevice::getDefaultBufferSize()
{
    const auto sizes = getAvailableBufferSizes();
    const auto* size = std::find_if (sizes.begin(), sizes.end(), [] (int s) { return s >= 128; });
    return size == sizes.end() ? description.minBlockSize : *size;
}

juce::String
AlsaDevice::open (const juce::BigInteger& inputs, const juce::BigInteger& outputs, double newRate, int newBlockSize)
{
    close();
    activeInputs = inputs;
    activeInputs.setRange (description.input.channels.size(), 1024, false);
    activeOutputs = outputs;
    activeOutputs.setRange (description.output.channels.size(), 1024, false);
    rate = newRate > 0.0 ? newRate : description.defaultRate;
    blockSize = newBlockSize > 0 ? newBlockSize : getDefaultBufferSize();

    session = std::make_shared<Session> (*this);
    std::thread ([running = session] { running->run(); }).detach();
    const auto problem = session->waitForProblem();
    if (problem.isNotEmpty())
        close();
    return problem;
}

void AlsaDevice::close()
{
    stop();
    if (const auto previousSession = std::exchange (session, nullptr))
        previousSession->end();
}

void AlsaDevice::start (juce::AudioIODeviceCallback* newCallback)
{
    stop();
    if (session == nullptr || newCallback == nullptr)
        return;
    newCallback->audioDeviceAboutToStart (this);
    callback = newCallback;
    session->setCallback (callback);
}

void AlsaDevice::stop()
{
    if (session != nullptr)
        session->setCallback (nullptr);
    if (auto* previous = std::exchange (callback, nullptr))
        previous->audioDeviceStopped();
}

bool AlsaDevice::isPlaying()
{
    return callback != nullptr && ! session->isOver;
}

int AlsaDevice::getOutputLatencyInSamples()
{
    return activeOutputs.isZero() ? 0 : description.blocksAhead * blockSize;
}

int AlsaDevice::getInputLatencyInSamples()
{
    return activeInputs.isZero() ? 0 : blockSize;
}

int AlsaDevice::getXRunCount() const noexcept
{
    return session == nullptr ? 0 : session->interruptions.load (std::memory_order_relaxed);
}

} // namespace wrenamp
