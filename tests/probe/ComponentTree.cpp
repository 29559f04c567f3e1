#include "probe/ComponentTree.h"

#include "probe/Probe.h"

#include <cxxabi.h>

#include <cmath>
#include <cstdlib>

namespace wrenamp::probe
{
namespace
{

juce::String classOf (const juce::Component& component)
{
    const std::unique_ptr<char, void (*) (void*)> name (
        abi::__cxa_demangle (typeid (component).name(), nullptr, nullptr, nullptr), std::free);
    return name.get();
}

/** Returns the content of a text field. For all other components, returns what a screen reader would say. */
juce::String textOf (juce::Component& component)
{
    if (const auto* field = dynamic_cast<const juce::TextEditor*> (&component))
        return field->getText();
    if (const auto* reader = component.getAccessibilityHandler())
        return reader->getTitle();
    const auto* label = dynamic_cast<const juce::Label*> (&component);
    return label == nullptr ? component.getTitle() : label->getText();
}

juce::String tooltipOf (juce::Component& component)
{
    auto* client = dynamic_cast<juce::TooltipClient*> (&component);
    return client == nullptr ? juce::String() : client->getTooltip();
}

/** JUCE leaves the component of a disabled menu item enabled. Only its accessibility role shows that it is disabled. */
bool isEnabled (juce::Component& component)
{
    const auto* reader = component.getAccessibilityHandler();
    const auto isPassedOver = reader != nullptr && reader->getRole() == juce::AccessibilityRole::ignored;
    return component.isEnabled()
           && ! (isPassedOver && classOf (component).endsWith ("PopupMenu::HelperClasses::ItemComponent"));
}

void describe (const juce::Component& window,
               juce::Component& component,
               juce::Rectangle<float> inSight,
               int depth,
               juce::Array<juce::var>& seen)
{
    const auto area = window.getLocalArea (&component, component.getLocalBounds().toFloat());
    inSight = inSight.getIntersection (area);
    if (! component.isVisible() || inSight.isEmpty())
        return;

    const auto hundredths = [] (float value) { return std::round (100.0 * value) / 100.0; };
    seen.add (object ({ { "class", classOf (component) },
                        { "x", hundredths (area.getX()) },
                        { "y", hundredths (area.getY()) },
                        { "w", hundredths (area.getWidth()) },
                        { "h", hundredths (area.getHeight()) },
                        { "depth", depth },
                        { "text", textOf (component) },
                        { "tooltip", tooltipOf (component) },
                        { "enabled", isEnabled (component) },
                        { "alpha", hundredths (component.getAlpha()) } }));
    for (auto* child : component.getChildren())
        describe (window, *child, inSight, depth + 1, seen);
}

} // namespace

juce::var describeComponents (const juce::Component& window)
{
    juce::Array<juce::var> seen;
    const juce::Rectangle<float> everywhere (-1e6f, -1e6f, 2e6f, 2e6f);
    for (auto* child : window.getChildren())
        describe (window, *child, window.getLocalBounds().toFloat(), 0, seen);
    for (int i = 0; i < juce::Desktop::getInstance().getNumComponents(); ++i)
        if (auto* other = juce::Desktop::getInstance().getComponent (i); other != &window)
            describe (window, *other, everywhere, 0, seen);
    return seen;
}

} // namespace wrenamp::probe
