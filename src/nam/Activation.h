#pragma once

#include <nlohmann/json.hpp>

#include <memory>
#include <optional>
#include <vector>

namespace nam::activations
{

enum class ActivationType
{
    Tanh,
    Hardtanh,
    Fasttanh,
    ReLU,
    LeakyReLU,
    PReLU,
    Sigmoid,
    SiLU,
    Hardswish,
    LeakyHardtanh,
    Softsign
};

/** Slope of the leaky functions outside their linear range, unless a capture gives another. */
inline constexpr float default_slope = 0.01f;

/** An activation as given in a capture. Missing values take the function's defaults. */
struct ActivationConfig
{
    ActivationType type = ActivationType::Tanh;
    std::optional<float> negative_slope;
    std::shared_ptr<const std::vector<float>> negative_slopes; // shared, because every layer copies the configuration
    std::optional<float> min_val;
    std::optional<float> max_val;
    std::optional<float> min_slope;
    std::optional<float> max_slope;

    static ActivationConfig simple (ActivationType type);
    /** Reads a name or an object with a "type". Throws for anything else. */
    static ActivationConfig from_json (const nlohmann::json& json);

    /** Throws when there are several slopes but fewer than channels. A single slope applies to all channels. */
    void RequireSlopes (int channels) const;
};

/** An activation function. Immutable, so models and threads can share it. */
class Activation
{
public:
    virtual ~Activation() = default;

    /** Applies the function in place. The values are the channels of one frame. */
    virtual void Apply (float* values, std::ptrdiff_t count) const = 0;
    /** As Apply(), for several frames one after the other. */
    virtual void ApplyToFrames (float* values, std::ptrdiff_t num_channels, std::ptrdiff_t num_frames) const;
    /** As Apply(), for consecutive samples of one channel. */
    virtual void ApplyToChannel (float* values, std::ptrdiff_t num_frames, int channel) const;

    /** Returns nullptr for an unknown type. */
    static std::shared_ptr<const Activation> get_activation (const ActivationConfig& config);

    /** Makes recurrent models use fast_tanh(), which is faster but less precise. Set it before any model runs. */
    static bool using_fast_tanh;
};

/** Rational approximation of tanh. */
float fast_tanh (float x);

} // namespace nam::activations
