#include "panel/editor/Tooltips.h"

namespace wrenamp
{
namespace
{

constexpr int delayMs = 450;
constexpr juce::uint32 closeDelayMs = 2000; // by then a tooltip has appeared, if there is one

} // namespace

Tooltips::Tooltips (juce::Component& editor) : area (editor)
{
    area.addMouseListener (this, true);
}

Tooltips::~Tooltips()
{
    area.removeMouseListener (this);
}

void Tooltips::keepOpen()
{
    lastMoveMs = juce::Time::getMillisecondCounter();
    if (! window)
        window.emplace (nullptr, delayMs);
    window->pointerMoved();
}

juce::String Tooltips::Window::getTipFor (juce::Component& componentUnderMouse)
{
    const auto text = TooltipWindow::getTipFor (componentUnderMouse);
    if (isVisible() || text.isEmpty() || pendingComponent != &componentUnderMouse)
        pendingText = text;
    pendingComponent = text.isEmpty() ? nullptr : &componentUnderMouse;
    return pendingText;
}

void Tooltips::closeWhenIdle()
{
    // The program's other windows show tooltips too, but their mouse events don't reach this listener.
    const auto* const componentUnderMouse = juce::Desktop::getInstance().getMainMouseSource().getComponentUnderMouse();
    if (componentUnderMouse != nullptr && componentUnderMouse->getTopLevelComponent() != area.getTopLevelComponent())
        return keepOpen();

    if (window && ! window->isVisible() && juce::Time::getMillisecondCounter() - lastMoveMs > closeDelayMs)
        window.reset();
}

} // namespace wrenamp
