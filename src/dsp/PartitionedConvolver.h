#pragma once

#include "dsp/LateConvolver.h"
#include "dsp/Smoothing.h"

#include <array>
#include <atomic>
#include <vector>

namespace wrenamp::dsp
{

/** Partitioned convolution of one or two channels with an impulse response, without latency and with an even CPU load.

    The first taps are convolved directly. The near part follows by FFT in short blocks, each computed as soon as its
    input is complete. The far part uses longer blocks, which are computed one block ahead, a little in every callback.
    The tail of a long response is computed in the same way, in even longer blocks.

    One thread may load a response while another one plays. The new response is crossfaded in; until the crossfade has
    begun, another load() can still replace it.
*/
class PartitionedConvolver
{
public:
    static constexpr int longestResponse = 1 << 24;

    /** Call only while audio is stopped. Unloads the response, which leaves the convolver silent. Takes one or two
        channels. */
    [[nodiscard]] bool prepare (int maxLength, int crossfadeSamples, int numChannels);

    bool isPrepared() const noexcept { return prepared; }

    // Loading thread. Both return false while an earlier response is being crossfaded in.
    [[nodiscard]] bool load (const float* response, int length);
    [[nodiscard]] bool canLoad() const noexcept;

    /** Audio thread; works in place. With Pace::jump the new response starts with an empty past. Its input fades in
        quickly, while the tail of the old response fades out. */
    void process (float* const* io, int numSamples, Pace pace = Pace::glide) noexcept;

    /** Clears the past signal and keeps the response. One that is waiting or being crossfaded in takes over at once. */
    void reset() noexcept;

    /** Returns the largest number of samples until a loaded response has replaced the old one. */
    int getLongestSwitch() const noexcept;

private:
    static constexpr int nearBlock = 64, farBlock = 512;
    static constexpr int nearParts = 2 * farBlock / nearBlock - 1;

    // Up to this length the far part covers the whole rest of the response. A tail would save little there, and its
    // long transforms would cause peaks in the CPU load. Usual cabinets are shorter than this.
    static constexpr int longestWithoutTail = 32768;

    enum class SwitchState
    {
        steady,
        waiting,
        switching
    };

    /** The first taps and the near part of a response, with the output of the near part for the current block. */
    struct IrSet
    {
        std::array<float, nearBlock> head {};
        ResponseSpectra nearSpectra;
        std::array<std::array<float, nearBlock>, 2> nearOutputs {};
        bool running = false;
    };

    bool takeWaiting() noexcept;
    void beginSwitch() noexcept;
    void jumpToWaiting() noexcept;
    void clearPast() noexcept;
    void endSwitch() noexcept;
    void processSteady (float* const* io, int numSamples) noexcept;
    int processSwitching (float* const* io, int numSamples) noexcept;

    void storeInput (const float* const* io, int numSamples) noexcept;
    void render (size_t set, int channel, float* output, int numSamples) noexcept;
    void advance (int numSamples) noexcept;
    void computeNear (IrSet& set) noexcept;

    bool prepared = false;
    int channels = 1, maximumLength = 0, crossfadeLength = 1;
    int tailBlock = 0;

    SpectrumHistory nearHistory;
    std::array<std::array<float, 2 * nearBlock>, 2> nearWindows {}; // the last block and the current one
    int nearPosition = 0;
    std::array<float, 2 * nearBlock> scratch {};

    LateConvolver::Past past;
    LateConvolver far { past, LateConvolver::Readiness::always, 0 };
    LateConvolver tail { past, LateConvolver::Readiness::onDemand, farBlock / 2 };

    std::array<IrSet, 2> sets;
    size_t active = 0;
    std::atomic<SwitchState> switchState { SwitchState::steady };
    int preRollLeft = 0; // samples until the tail of the new response has an output, so that the crossfade can begin
    int crossfadePosition = 0;
    std::array<std::vector<float>, 2> oldTail; // fading tail of the response before the last jump
    size_t oldTailPosition = 0;

    RealFft nearLoader;
};

} // namespace wrenamp::dsp
