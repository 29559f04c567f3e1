#include "nam/ModelConfig.h"

#include "nam/Container.h"
#include "nam/ConvNet.h"
#include "nam/LSTM.h"
#include "nam/Linear.h"
#include "nam/WaveNetConfig.h"

#include <stdexcept>
#include <utility>

namespace nam
{

// The architectures are registered here, not by static objects of their own: the linker would drop such objects from a
// static library.
ConfigParserRegistry::ConfigParserRegistry()
{
    registerParser ("ConvNet", convnet::create_config);
    registerParser ("Linear", linear::create_config);
    registerParser ("LSTM", lstm::create_config);
    registerParser ("WaveNet", wavenet::create_config);
    registerParser ("SlimmableContainer", container::create_config);
}

ConfigParserRegistry& ConfigParserRegistry::instance()
{
    static ConfigParserRegistry registry;
    return registry;
}

void ConfigParserRegistry::registerParser (const std::string& architecture, Parser parser)
{
    if (! _parsers.emplace (architecture, std::move (parser)).second)
        throw std::runtime_error ("Config parser already registered for: " + architecture);
}

std::unique_ptr<ModelConfig>
ConfigParserRegistry::parse (const std::string& architecture, const nlohmann::json& config, double sampleRate) const
{
    const auto parser = _parsers.find (architecture);
    if (parser == _parsers.end())
        throw std::runtime_error ("No config parser registered for architecture: " + architecture);
    return parser->second (config, sampleRate);
}

std::unique_ptr<ModelConfig>
parse_model_config_json (const std::string& architecture, const nlohmann::json& config, double sampleRate)
{
    return ConfigParserRegistry::instance().parse (architecture, config, sampleRate);
}

} // namespace nam
