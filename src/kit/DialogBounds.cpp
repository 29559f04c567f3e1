#include "kit/DialogBounds.h"

#include "kit/WhileAlive.h"

namespace mossgate::appkit
{
namespace
{

const juce::Identifier placeKey { "place" }, timeKey { "placedAt" };

bool isInCorner (juce::Rectangle<int> bounds)
{
    const auto* const display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (bounds);
    const auto corner = display != nullptr ? display->userArea.getPosition() : juce::Point<int>();
    return bounds.getX() < corner.x + largestDesktopPanel && bounds.getY() < corner.y + largestDesktopPanel;
}

struct PlaceWatch final : juce::ComponentListener
{
    void componentMovedOrResized (juce::Component& box, bool, bool) override
    {
        // The desktop moves a new dialog only within this time. Later moves are the player's.
        constexpr auto desktopPlacementMs = 3000;
        const auto& properties = box.getProperties();
        if (juce::Time::currentTimeMillis() - static_cast<juce::int64> (properties[timeKey]) > desktopPlacementMs)
            return;

        const auto place = juce::Rectangle<int>::fromString (properties[placeKey].toString());
        if (box.getWidth() > 1 && (isInCorner (place) || ! isInCorner (box.getBounds())))
            return;

        // Asynchronously: while JUCE 8 handles bounds that the desktop has set, it sends no others to the desktop.
        juce::MessageManager::callAsync (wrenamp::whileAlive (box, [&box, place] { box.setBounds (place); }));
    }
};

} // namespace

void keepInPlace (juce::Component& box)
{
    static PlaceWatch watch;
    box.getProperties().set (placeKey, box.getBounds().toString());
    box.getProperties().set (timeKey, juce::Time::currentTimeMillis());
    box.addComponentListener (&watch);
}

} // namespace mossgate::appkit
