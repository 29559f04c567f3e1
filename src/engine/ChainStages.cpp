#include "engine/ChainStages.h"

namespace wrenamp
{

StageSwitches::StageSwitches (const juce::AudioProcessorValueTreeState& parameters, const Product& product)
{
    for (std::size_t i = 0; i < chainStages.size(); ++i)
    {
        if (const auto* id = chainStages[i].onParameter)
            on[i] = parameters.getRawParameterValue (id);
        if (const auto* id = chainStages[i].presenceParameter)
            present[i] = parameters.getRawParameterValue (id);
    }

    if (! product.tunerHasSwitch)
        on[static_cast<std::size_t> (Stage::tuner)] = nullptr;
}

} // namespace wrenamp
