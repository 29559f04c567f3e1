#pragma once

#include <nlohmann/json.hpp>

#include <memory>
#include <optional>
#include <vector>

/** The element-wise functions between the layers of a model. */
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

/** Of the leaky functions below 0, unless a capture says otherwise. */
inline constexpr float defaultSlope = 0.01f;

/** An activation as a capture names it; what it leaves out takes the function's default. */
struct ActivationConfig
{
    ActivationType type = ActivationType::Tanh;
    std::optional<float> negative_slope;
    std::shared_ptr<const std::vector<float>> negative_slopes; // shared, since each layer has a copy of its array's
    std::optional<float> min_val;
    std::optional<float> max_val;
    std::optional<float> min_slope;
    std::optional<float> max_slope;

    static ActivationConfig simple (ActivationType type);
    /** From a name or an object with a "type"; throws for anything else. */
    static ActivationConfig from_json (const nlohmann::json& json);

    /** Throws when it has slopes for some of these channels only; a single slope serves them all. */
    void require_slopes (int channels) const;
};

/** Holds constants only, so that models and threads may share it. */
class Activation
{
public:
    virtual ~Activation() = default;

    /** In place, over values that lie side by side. */
    virtual void apply (float* values, std::ptrdiff_t count) const = 0;
    /** For samples with all their channels side by side. */
    virtual void applyToFrames (float* values, std::ptrdiff_t numChannels, std::ptrdiff_t numFrames) const;
    /** For the samples of one channel side by side. */
    virtual void applyToChannel (float* values, std::ptrdiff_t numFrames, int channel) const;

    /** Null for a type that is none of the above. */
    static std::shared_ptr<const Activation> get_activation (const ActivationConfig& config);

    /** Lets recurrent models trade precision for speed. Set it before any of them runs. */
    static bool using_fast_tanh;
};

/** A rational function near tanh. */
float fast_tanh (float x);

} // namespace nam::activations
