#include "kit/BoxPlace.h"

namespace mossgate::appkit
{
namespace
{

const juce::Identifier placeKey { "place" };

struct CornerWatch final : juce::ComponentListener
{
    void componentMovedOrResized (juce::Component& box, bool wasMoved, bool) override
    {
        const auto byHand = juce::ModifierKeys::getCurrentModifiers().isAnyMouseButtonDown();
        if (wasMoved && ! byHand && box.getPosition().isOrigin())
            box.setBounds (juce::Rectangle<int>::fromString (box.getProperties()[placeKey].toString()));
    }
};

} // namespace

void keepOutOfCorner (juce::AlertWindow& box)
{
    static CornerWatch watch;
    box.getProperties().set (placeKey, box.getBounds().toString());
    box.addComponentListener (&watch);
}

} // namespace mossgate::appkit
