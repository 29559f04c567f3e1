#include "engine/ChainStages.h"

namespace wrenamp
{

StageSwitches::StageSwitches (const juce::AudioProcessorValueTreeState& parameters, const Product& product)
{
    for (std::size_t i = 0; i < chainStages.size(); ++i)
    {
        const auto& stage = chainStages[i];
        offered[i] = stage.isIn (product);
        if (stage.on != nullptr)
            on[i] = parameters.getRawParameterValue (stage.on);
        if (stage.presence != nullptr)
            present[i] = parameters.getRawParameterValue (stage.presence);
    }

    if (! product.tunerHasSwitch)
        on[indexOf (Stage::tuner)] = nullptr;
}

} // namespace wrenamp
