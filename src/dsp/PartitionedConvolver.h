#pragma once

#include "dsp/LateConvolver.h"
#include "dsp/Smoothing.h"

#include <array>
#include <atomic>
#include <vector>

namespace wrenamp::dsp
{

/** Convolves one or two channels with a response of any length, without latency and at an even cost.

    The first taps are summed up directly. The near part follows in short blocks, each transformed when it is complete.
    The far part goes in longer blocks and is worked on ahead, and so does the tail of a long response, in blocks that
    are longer still.

    One thread may load a response while another one plays. The new response is faded in; until that has begun, the next
    one can still take its place.
*/
class PartitionedConvolver
{
public:
    static constexpr int longestResponse = 1 << 24;

    /** To be called while nothing plays. It leaves the convolver silent. Takes one or two channels. */
    [[nodiscard]] bool prepare (int maxLength, int crossfadeSamples, int numChannels);

    bool isPrepared() const noexcept { return prepared; }

    // For the loading thread: false while an earlier response is being faded in.
    [[nodiscard]] bool load (const float* response, int length);
    [[nodiscard]] bool canLoad() const noexcept;

    /** For the audio thread; works in place. In a jump the new response starts as if it had heard nothing before, while
        the old one rings out quickly. */
    void process (float* const* io, int numSamples, Pace pace = Pace::glide) noexcept;

    /** Forgets the signal and keeps the response; one that waits or is being faded in takes over at once. */
    void reset() noexcept;

    /** The samples to process until a loaded response has certainly replaced the old one. */
    int getLongestSwitch() const noexcept;

private:
    static constexpr int nearBlock = 64, farBlock = 512;
    static constexpr int nearParts = 2 * farBlock / nearBlock - 1;

    // Up to here, beyond all usual cabinets, the far part takes it all: a tail would save little, and its transforms
    // would make single callbacks longer.
    static constexpr int longestWithoutTail = 32768;

    enum class SwitchState
    {
        steady,
        waiting,
        switching
    };

    /** The start of a response and what it currently sounds like. */
    struct IrSet
    {
        std::array<float, nearBlock> head {};
        AlignedVector<float> nearSpectra;
        int nearUsed = 0;
        std::array<std::array<float, nearBlock>, 2> nearOutputs {};
        bool running = false;
    };

    bool takeWaiting() noexcept;
    void beginSwitch() noexcept;
    void jumpToWaiting() noexcept;
    void endSwitch() noexcept;
    void processSteady (float* const* io, int numSamples) noexcept;
    int processSwitching (float* const* io, int numSamples) noexcept;

    void takeInput (const float* const* io, int numSamples) noexcept;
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
    int preRollLeft = 0, crossfadePosition = 0;
    std::array<std::vector<float>, 2> ringingOut; // of the response before the last jump
    size_t ringPosition = 0;

    RealFft nearLoader;
};

} // namespace wrenamp::dsp
