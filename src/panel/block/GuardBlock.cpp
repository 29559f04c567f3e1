#include "panel/block/GuardBlock.h"

namespace wrenamp
{

GuardBlock::GuardBlock (const juce::String& name,
                        juce::RangedAudioParameter&,
                        juce::RangedAudioParameter& power,
                        float,
                        float,
                        bool,
                        std::function<float()>,
                        std::atomic<bool>&)
    : BlockFrame (name, Kind::effect)
{
    attachPower (power);
}

} // namespace wrenamp
