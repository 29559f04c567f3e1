#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace wrenamp
{

/** Routes up to 64 inputs to any number of outputs and measures the level of each input. Crossfades to a new routing
    within 20 ms. */
class InputMixer
{
public:
    static constexpr int maxInputs = 64;

    enum class Mode : std::uint8_t
    {
        Single, // the first input on every output
        Sum,    // both inputs at half level on every output
        Stereo  // the first input on output 0, the second on output 1
    };

    /** Takes effect with the next block. An input that does not exist is silent. Thread-safe. */
    void route (Mode, int firstInput, int secondInput = 0) noexcept;

    /** Call only while audio is stopped. Bit i of the mask is set if the device's input i is active. process() gets the
        active inputs only. */
    void prepare (std::uint64_t activeInputs, double sampleRate) noexcept;

    /** Outputs may be null. Inputs and outputs must not overlap. */
    void
    process (const float* const* inputs, int numInputs, float* const* outputs, int numOutputs, int numSamples) noexcept;

    /** Returns the input's peak since the last call. */
    float takeLevel (int input) noexcept;

private:
    static constexpr int laneCount = 3; // output 0, output 1, and a common mix for all others
    using Gains = std::array<std::array<float, maxInputs>, laneCount>;

    void setRouting (std::uint32_t word) noexcept;
    void renderLane (int lane, float* output, const float* const* inputs, int numInputs, int numSamples) noexcept;
    const float* findInput (int input, const float* const* inputs, int numInputs) const noexcept;

    std::atomic<std::uint32_t> routing { 0 };
    std::uint32_t applied = 0;

    std::array<int, maxInputs> inputMap {}; // index of each input in the arrays for process(), or -1
    std::array<std::atomic<float>, maxInputs> levels {};

    Gains current {};
    Gains target {};
    int samplesToTarget = 0;
    float step = 1.0f;
};

} // namespace wrenamp
