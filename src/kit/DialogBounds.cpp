#include "kit/DialogBounds.h"

#include "kit/WhileAlive.h"

namespace mossgate::appkit
{
namespace
{

const juce::Identifier boundsKey { "bounds" }, timeKey { "shownAt" };

bool isInCorner (juce::Rectangle<int> bounds)
{
    const auto* const display = juce::Desktop::getInstance().getDisplays().getDisplayForRect (bounds);
    const auto corner = display != nullptr ? display->userArea.getPosition() : juce::Point<int>();
    return bounds.getX() < corner.x + largestDesktopPanel && bounds.getY() < corner.y + largestDesktopPanel;
}

struct BoundsKeeper final : juce::ComponentListener
{
    void componentMovedOrResized (juce::Component& dialog, bool, bool) override
    {
        // The desktop moves a new dialog only within this time. Later moves are the player's.
        constexpr auto desktopPlacementMs = 3000;
        const auto& properties = dialog.getProperties();
        if (juce::Time::currentTimeMillis() - static_cast<juce::int64> (properties[timeKey]) > desktopPlacementMs)
            return;

        const auto bounds = juce::Rectangle<int>::fromString (properties[boundsKey].toString());
        // An alert keeps its size. The desktop may still report the one from before it got its buttons.
        const auto hasLostSize = dynamic_cast<juce::AlertWindow*> (&dialog) != nullptr
                                     ? dialog.getLocalBounds() != bounds.withZeroOrigin()
                                     : dialog.getWidth() <= 1;
        if (! hasLostSize && (isInCorner (bounds) || ! isInCorner (dialog.getBounds())))
            return;

        // Set the bounds later: while JUCE 8 handles bounds that the desktop has set, it sends no new bounds to the
        // desktop.
        juce::MessageManager::callAsync (
            wrenamp::whileAlive (dialog, [&dialog, bounds] { dialog.setBounds (bounds); }));
    }
};

} // namespace

void keepInPlace (juce::Component& dialog)
{
    static BoundsKeeper watch;
    dialog.getProperties().set (boundsKey, dialog.getBounds().toString());
    dialog.getProperties().set (timeKey, juce::Time::currentTimeMillis());
    dialog.addComponentListener (&watch);
}

} // namespace mossgate::appkit
