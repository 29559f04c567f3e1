#include "engine/AmpProcessor.h"
#include "kit/Menu.h"
#include "kit/ParameterLinks.h"
#include "panel/editor/Menus.h"
#include "panel/editor/StagePresence.h"

namespace wrenamp
{

void showChecklist (AmpProcessor& amp, juce::Component& button)
{
    const ParameterLinks links (amp.parameters);
    Menu menu;
    menu.menu.addSectionHeader ("IN THE STRIP");
    for (std::size_t i = 0; i < chainStages.size(); ++i)
    {
        const auto stage = static_cast<Stage> (i);
        const auto* const presence = chainStages[i].presenceParameter;
        if (presence == nullptr || ! isStageOffered (amp.product, stage) || ! links.has (presence))
            continue;

        const auto isPresent = isStagePresent (amp, stage);
        menu.add (chainStages[i].label,
                  isPresent,
                  [&amp, presence, isPresent]
                  { ParameterLinks (amp.parameters).set (presence, isPresent ? 0.0f : 1.0f); });
    }
    showMenu (std::move (menu), button);
}

} // namespace wrenamp
