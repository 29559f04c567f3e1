#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace wrenamp
{

/** Routes up to 64 inputs to any number of output lanes and meters each input. A new routing fades in within 20 ms. */
class InputMixer
{
public:
    static constexpr int maxInputs = 64;

    enum class Mode : std::uint8_t
    {
        Single, // the first input on every lane
        Sum,    // both at half level on every lane
        Stereo  // the first on lane 0, the second on lane 1
    };

    /** Any thread may choose; the next block follows. An input beyond the last one is silent. */
    void route (Mode, int firstInput, int secondInput = 0) noexcept;

    /** While no block runs. Bit i of the mask says that input i arrives; those that do arrive without gaps. */
    void prepare (std::uint64_t activeInputs, double sampleRate) noexcept;

    /** Lanes may be null. Inputs and outputs must not overlap. */
    void
    process (const float* const* inputs, int numInputs, float* const* outputs, int numOutputs, int numSamples) noexcept;

    /** The input's peak since this was last asked. */
    float takeLevel (int input) noexcept;

private:
    static constexpr int laneCount = 3; // the last one stands for all behind it
    using Gains = std::array<std::array<float, maxInputs>, laneCount>;

    void setRouting (std::uint32_t word) noexcept;
    void renderLane (int lane, float* output, const float* const* inputs, int numInputs, int numSamples) noexcept;
    const float* arriving (int input, const float* const* inputs, int numInputs) const noexcept;

    std::atomic<std::uint32_t> routing { 0 };
    std::uint32_t applied = 0;

    std::array<int, maxInputs> inputMap {}; // where in the array of inputs each one arrives, or -1
    std::array<std::atomic<float>, maxInputs> levels {};

    Gains current {};
    Gains target {};
    int samplesToTarget = 0;
    float step = 1.0f;
};

} // namespace wrenamp
