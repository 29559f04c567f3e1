#include "kit/BoxPlace.h"

namespace mossgate::appkit
{
namespace
{

const juce::Identifier placeKey { "place" };

bool isInCorner (juce::Rectangle<int> bounds)
{
    const auto* const display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (bounds);
    const auto corner = display != nullptr ? display->userArea.getPosition() : juce::Point<int>();
    constexpr auto kept = 100; // by the desktop's bars and the window's title
    return bounds.getX() < corner.x + kept && bounds.getY() < corner.y + kept;
}

struct PlaceWatch final : juce::ComponentListener
{
    void componentMovedOrResized (juce::Component& box, bool, bool) override
    {
        const auto place = juce::Rectangle<int>::fromString (box.getProperties()[placeKey].toString());
        if (box.getWidth() > 1 && (isInCorner (place) || ! isInCorner (box.getBounds())))
            return;

        // Later: version 8 of the framework tells the desktop nothing while it hears from it.
        juce::MessageManager::callAsync (
            [shown = juce::Component::SafePointer (&box), place]
            {
                if (shown != nullptr)
                    shown->setBounds (place);
            });
    }
};

} // namespace

void keepInPlace (juce::Component& box)
{
    static PlaceWatch watch;
    box.getProperties().set (placeKey, box.getBounds().toString());
    box.addComponentListener (&watch);

    // From then on it is the player who puts it into the corner.
    juce::Timer::callAfterDelay (3000,
                                 [shown = juce::Component::SafePointer (&box)]
                                 {
                                     if (shown != nullptr)
                                         shown->removeComponentListener (&watch);
                                 });
}

} // namespace mossgate::appkit
