#include "kit/Menu.h"
#include "panel/editor/AmpEditor.h"

namespace wrenamp
{

void AmpEditor::showGearMenu()
{
    const auto design = shape();
    const auto room = roomOnScreen();

    Menu menu;
    menu.add ("Setup...", false, [this] { setupPanel.open(); });
    menu.menu.addSectionHeader ("Zoom");
    for (const auto percent : { 75, 100, 125, 150, 200 })
    {
        const auto factor = percent / 100.0;
        menu.add (
            juce::String (percent) + " %",
            std::abs (factor - layout.scale) * design.height < 3.0,
            [this, factor] { zoomTo (factor); },
            theme::tx,
            design.canZoomTo (factor, room));
    }
    auto chosen = chosenItemOf (menu, *this);
    chrome.showGearMenu (std::move (menu.menu), std::move (chosen));
}

} // namespace wrenamp
