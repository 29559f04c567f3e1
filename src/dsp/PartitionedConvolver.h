#pragma once

#include "dsp/AlignedVector.h"
#include "dsp/RealFft.h"

#include <array>
#include <atomic>

namespace wrenamp::dsp
{

/** Convolves one or two channels with a response of any length, without latency and at an even cost.

    The first taps are summed up directly. The near part follows in short blocks, each transformed when it is complete.
    The far part goes in longer blocks and starts a whole block later than it could: its work has that long to be done,
    a little in every callback.

    One thread may load a response while another one plays. The new response is faded in; only then can the next one
    be loaded.
*/
class PartitionedConvolver
{
public:
    static constexpr int longestResponse = 1 << 24;

    /** To be called while nothing plays. It leaves the convolver silent. Takes one or two channels. */
    [[nodiscard]] bool prepare (int maxLength, int crossfadeSamples, int numChannels);

    bool isPrepared() const noexcept { return prepared; }
    int getChannels() const noexcept { return channels; }

    // For the loading thread: false while an earlier response still waits or is being faded in.
    [[nodiscard]] bool load (const float* response, int length);
    [[nodiscard]] bool canLoad() const noexcept;

    /** For the audio thread; works in place. */
    void process (float* const* io, int numSamples) noexcept;

    /** Forgets the signal and keeps the response; one that is being faded in takes over at once. */
    void reset() noexcept;

    /** The samples to process until a loaded response has certainly replaced the old one. */
    int getLongestSwitch() const noexcept;

private:
    static constexpr int nearBlock = 64, farBlock = 512, farStart = 2 * farBlock;
    static constexpr int nearParts = farStart / nearBlock - 1;

    // A very long response cannot be summed up within one callback. Its sums are built up for so long before the fade.
    static constexpr int preRoll = 2048;

    enum class SwitchState
    {
        steady,
        waiting,
        switching
    };

    /** The spectra of the latest blocks of input, each over the block and its predecessor. Older ones follow newer
       ones, from the end on at the start. */
    struct SpectrumHistory
    {
        RealFft fft;
        std::array<AlignedVector<float>, 2> spectra;
        int slots = 0, newest = 0, filled = 0;

        bool prepare (int block, int numSlots, int numChannels);
        void advance() noexcept;
        float* at (int channel, int age) noexcept;
    };

    /** A response and what it currently sounds like. */
    struct IrSet
    {
        std::array<float, nearBlock> head {};
        AlignedVector<float> nearSpectra, farSpectra;
        int nearUsed = 0, farUsed = 0;

        struct Output
        {
            std::array<float, nearBlock> near {};
            AlignedVector<float> far, farNext; // of this far block and of the one after
            AlignedVector<float> farSum;       // the spectrum of the latter
        };
        std::array<Output, 2> outputs;
        int farDone = 0;     // parts that the sum contains
        int farFinished = 0; // channels whose sum has become sound
        bool running = false;
    };

    void beginSwitch() noexcept;
    void endSwitch() noexcept;
    void processSteady (float* const* io, int numSamples) noexcept;
    int processSwitching (float* const* io, int numSamples) noexcept;

    void takeInput (const float* const* io, int numSamples) noexcept;
    void render (IrSet& set, int channel, float* output, int numSamples) noexcept;
    void advance (int numSamples) noexcept;

    void computeNear (IrSet& set) noexcept;
    void transformFar() noexcept;
    void addFarPart (IrSet& set, int part, int age) noexcept;
    void finishFar (IrSet& set, int channel, AlignedVector<float> IrSet::Output::*target) noexcept;
    void startFarSum (IrSet& set) noexcept;
    void workAhead (IrSet& set) noexcept;

    int lengthWithPreRoll() const noexcept { return preRoll * (1 + 64 / channels); }

    bool prepared = false;
    int channels = 1, maximumLength = 0, crossfadeLength = 1, maxFarParts = 0;

    SpectrumHistory nearHistory, farHistory;
    std::array<std::array<float, 2 * nearBlock>, 2> nearWindows {}; // the last block and the current one
    std::array<AlignedVector<float>, 2> farWindows, completeFarWindows;
    int farWindowsLeft = 0; // channels whose last far block still waits for its transform
    int nearPosition = 0, farPosition = 0;
    AlignedVector<float> scratch;

    std::array<IrSet, 2> sets;
    int active = 0;
    std::atomic<SwitchState> switchState { SwitchState::steady };
    int preRollLeft = 0, crossfadePosition = 0;

    RealFft nearLoader, farLoader;
    AlignedVector<float> loaderInput;
};

} // namespace wrenamp::dsp
