#include "kit/BrandLogo.h"

#include <BinaryData.h>

#include <map>

namespace mossgate::appkit
{
namespace
{

juce::Colour recoloured (juce::Colour grey, juce::Colour colour)
{
    const auto shade = [colour] (float factor)
    {
        const auto scaled = [factor] (juce::uint8 channel)
        { return (juce::uint8) juce::roundToInt ((float) channel * factor); };
        return juce::Colour (
            scaled (colour.getRed()), scaled (colour.getGreen()), scaled (colour.getBlue()), colour.getAlpha());
    };

    if (grey == juce::Colour (0xffffffff))
        return colour;
    if (grey == juce::Colour (0xff999999))
        return shade (0.8f);
    if (grey == juce::Colour (0xff444444))
        return shade (0.45f);
    return grey;
}

void recolour (juce::Component& part, juce::Colour colour)
{
    if (auto* shape = dynamic_cast<juce::DrawableShape*> (&part); shape != nullptr && shape->getFill().isColour())
        shape->setFill (recoloured (shape->getFill().colour, colour));
    for (auto* child : part.getChildren())
        recolour (*child, colour);
}

/** The parsed logo and its coloured copies. */
class Logos final : private juce::DeletedAtShutdown
{
public:
    ~Logos() override { clearSingletonInstance(); }

    const juce::Drawable* get (juce::Colour colour)
    {
        if (original == nullptr || colour == juce::Colours::white)
            return original.get();

        auto& copy = copies[colour.getARGB()];
        if (copy == nullptr)
        {
            copy = original->createCopy();
            recolour (*copy, colour);
        }
        return copy.get();
    }

    JUCE_DECLARE_SINGLETON_SINGLETHREADED_MINIMAL (Logos)

private:
    std::unique_ptr<juce::Drawable> original =
        juce::Drawable::createFromImageData (BinaryData::owllogo_svg, (size_t) BinaryData::owllogo_svgSize);
    std::map<juce::uint32, std::unique_ptr<juce::Drawable>> copies;
};

JUCE_IMPLEMENT_SINGLETON (Logos)

} // namespace

void drawBrandLogo (juce::Graphics& g, juce::Rectangle<float> area, juce::Colour colour)
{
    if (const auto* logo = Logos::getInstance()->get (colour))
        logo->drawWithin (g, area, juce::RectanglePlacement::centred, 1.0f);
}

} // namespace mossgate::appkit
