#include "nam/Activation.h"

#include "nam/Kernels.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <string>
#include <utility>

namespace nam::activations
{

namespace
{

constexpr std::pair<const char*, ActivationType> typeNames[] = {
    { "Tanh", ActivationType::Tanh },
    { "Hardtanh", ActivationType::Hardtanh },
    { "Fasttanh", ActivationType::Fasttanh },
    { "ReLU", ActivationType::ReLU },
    { "LeakyReLU", ActivationType::LeakyReLU },
    { "PReLU", ActivationType::PReLU },
    { "Sigmoid", ActivationType::Sigmoid },
    { "SiLU", ActivationType::SiLU },
    { "Hardswish", ActivationType::Hardswish },
    { "LeakyHardtanh", ActivationType::LeakyHardtanh },
    { "LeakyHardTanh", ActivationType::LeakyHardtanh },
    { "Softsign", ActivationType::Softsign },
};

ActivationType typeNamed (const std::string& name)
{
    for (const auto& [known, type] : typeNames)
        if (name == known)
            return type;
    throw std::runtime_error ("Unknown activation type: " + name);
}

class ActivationTanh final : public Activation
{
public:
    void apply (float* values, std::ptrdiff_t count) const override
    {
        kernels.tanh (values, static_cast<std::size_t> (count));
    }

private:
    const kernels::KernelSet& kernels = kernels::best();
};

class ActivationSigmoid final : public Activation
{
public:
    void apply (float* values, std::ptrdiff_t count) const override
    {
        kernels.sigmoid (values, static_cast<std::size_t> (count));
    }

private:
    const kernels::KernelSet& kernels = kernels::best();
};

template <float (*function) (float)>
class ActivationOf final : public Activation
{
public:
    void apply (float* values, std::ptrdiff_t count) const override
    {
        std::transform (values, values + count, values, function);
    }
};

float hardTanh (float x)
{
    return std::min (1.0f, std::max (-1.0f, x));
}

float relu (float x)
{
    return x > 0.0f ? x : 0.0f;
}

float swish (float x)
{
    return x / (std::exp (-x) + 1.0f);
}

float hardSwish (float x)
{
    return x * std::clamp (x + 3.0f, 0.0f, 6.0f) * 0.16666667f;
}

float softsign (float x)
{
    return x / (std::abs (x) + 1.0f);
}

class ActivationLeakyReLU final : public Activation
{
public:
    explicit ActivationLeakyReLU (float slopeBelowZero) : slope (slopeBelowZero) {}

    void apply (float* values, std::ptrdiff_t count) const override
    {
        std::transform (values, values + count, values, [this] (float x) { return x > 0.0f ? x : slope * x; });
    }

private:
    float slope;
};

/** Leaky ReLU with a slope for each channel. The slopes repeat if there are more channels, as in gated layers. */
class ActivationPReLU final : public Activation
{
public:
    explicit ActivationPReLU (std::shared_ptr<const std::vector<float>> slopesBelowZero)
        : slopes (std::move (slopesBelowZero))
    {
        if (slopes->empty())
            throw std::runtime_error ("PReLU needs at least one slope");
    }

    void apply (float* values, std::ptrdiff_t count) const override
    {
        for (std::ptrdiff_t i = 0; i < count; ++i)
            if (! (values[i] > 0.0f))
                values[i] *= slopeOf (i);
    }

    void applyToFrames (float* values, std::ptrdiff_t numChannels, std::ptrdiff_t numFrames) const override
    {
        for (std::ptrdiff_t frame = 0; frame < numFrames; ++frame)
            apply (values + frame * numChannels, numChannels);
    }

    void applyToChannel (float* values, std::ptrdiff_t numFrames, int channel) const override
    {
        ActivationLeakyReLU (slopeOf (channel)).apply (values, numFrames);
    }

private:
    float slopeOf (std::ptrdiff_t channel) const
    {
        return (*slopes)[static_cast<std::size_t> (channel) % slopes->size()];
    }

    std::shared_ptr<const std::vector<float>> slopes;
};

class ActivationLeakyHardTanh final : public Activation
{
public:
    explicit ActivationLeakyHardTanh (const ActivationConfig& config)
        : low (config.min_val.value_or (-1.0f)),
          high (config.max_val.value_or (1.0f)),
          lowSlope (config.min_slope.value_or (defaultSlope)),
          highSlope (config.max_slope.value_or (defaultSlope))
    {
    }

    void apply (float* values, std::ptrdiff_t count) const override
    {
        std::transform (values,
                        values + count,
                        values,
                        [this] (float x)
                        {
                            if (x < low)
                                return (x - low) * lowSlope + low;
                            return x > high ? (x - high) * highSlope + high : x;
                        });
    }

private:
    float low, high, lowSlope, highSlope;
};

template <typename Kind>
std::shared_ptr<const Activation> shared()
{
    static const auto activation = std::make_shared<const Kind>();
    return activation;
}

} // namespace

bool Activation::using_fast_tanh = false;

float fast_tanh (float x)
{
    const auto a = std::abs (x);
    const auto squared = x * x;
    return x * (2.4555075f + 2.4555075f * a + (0.89322984f + 0.82122666f * a) * squared)
           / (2.4450665f + std::abs (x + 0.8146427f * x * a) * (2.4450665f + squared));
}

void Activation::applyToFrames (float* values, std::ptrdiff_t numChannels, std::ptrdiff_t numFrames) const
{
    apply (values, numChannels * numFrames);
}

void Activation::applyToChannel (float* values, std::ptrdiff_t numFrames, int) const
{
    apply (values, numFrames);
}

std::shared_ptr<const Activation> Activation::get_activation (const ActivationConfig& config)
{
    switch (config.type)
    {
    case ActivationType::Tanh:
        return shared<ActivationTanh>();
    case ActivationType::Hardtanh:
        return shared<ActivationOf<hardTanh>>();
    case ActivationType::Fasttanh:
        return shared<ActivationOf<fast_tanh>>();
    case ActivationType::ReLU:
        return shared<ActivationOf<relu>>();
    case ActivationType::Sigmoid:
        return shared<ActivationSigmoid>();
    case ActivationType::SiLU:
        return shared<ActivationOf<swish>>();
    case ActivationType::Hardswish:
        return shared<ActivationOf<hardSwish>>();
    case ActivationType::Softsign:
        return shared<ActivationOf<softsign>>();
    case ActivationType::LeakyHardtanh:
        return std::make_shared<ActivationLeakyHardTanh> (config);
    case ActivationType::LeakyReLU:
        return std::make_shared<ActivationLeakyReLU> (config.negative_slope.value_or (defaultSlope));
    case ActivationType::PReLU:
        return std::make_shared<ActivationPReLU> (
            config.negative_slopes != nullptr
                ? config.negative_slopes
                : std::make_shared<const std::vector<float>> (1, config.negative_slope.value_or (defaultSlope)));
    }
    return nullptr;
}

ActivationConfig ActivationConfig::simple (ActivationType type)
{
    ActivationConfig config;
    config.type = type;
    return config;
}

ActivationConfig ActivationConfig::from_json (const nlohmann::json& json)
{
    if (json.is_string())
        return simple (typeNamed (json.get<std::string>()));
    if (! json.is_object())
        throw std::runtime_error ("Invalid activation config: expected string or object");
    if (! json.contains ("type"))
        throw std::runtime_error ("Invalid activation config: the object has no type");

    auto config = simple (typeNamed (json["type"].get<std::string>()));
    const auto read = [&json] (const char* key, std::optional<float>& value)
    {
        if (json.contains (key))
            value = json[key].get<float>();
    };

    if (config.type == ActivationType::LeakyReLU || config.type == ActivationType::PReLU)
        read ("negative_slope", config.negative_slope);
    if (config.type == ActivationType::PReLU && ! config.negative_slope && json.contains ("negative_slopes"))
        config.negative_slopes =
            std::make_shared<const std::vector<float>> (json["negative_slopes"].get<std::vector<float>>());
    if (config.type == ActivationType::LeakyHardtanh)
    {
        read ("min_val", config.min_val);
        read ("max_val", config.max_val);
        read ("min_slope", config.min_slope);
        read ("max_slope", config.max_slope);
    }
    return config;
}

void ActivationConfig::require_slopes (int channels) const
{
    const auto count = negative_slopes != nullptr ? negative_slopes->size() : 1;
    if (count > 1 && std::cmp_less (count, channels))
        throw std::runtime_error ("PReLU has " + std::to_string (count) + " slopes for " + std::to_string (channels)
                                  + " channels");
}

} // namespace nam::activations
