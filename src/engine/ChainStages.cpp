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

StageStates StageSwitches::read() const noexcept
{
    const auto isAbove = [] (Value value)
    { return value == nullptr || value->load (std::memory_order_relaxed) > 0.5f; };

    StageStates states { .offered = offered };
    for (std::size_t i = 0; i < chainStages.size(); ++i)
    {
        states.on[i] = isAbove (on[i]);
        states.present[i] = offered[i] && isAbove (present[i]);
    }
    return states;
}

} // namespace wrenamp
