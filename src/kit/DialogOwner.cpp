#include "kit/DialogOwner.h"

#include "platform/WindowSystem.h"

namespace mossgate::appkit
{
namespace
{

/** Returns the window below the dialog: another dialog, or else the main window. */
const juce::Component* findOwner (const juce::TopLevelWindow& dialog)
{
    const auto& open = *juce::ModalComponentManager::getInstance();
    auto isBelow = ! dialog.isCurrentlyModal (false); // a new dialog is not modal yet, and opens above all others
    for (int i = 0; i < open.getNumModalComponents(); ++i)
    {
        const auto* const window = dynamic_cast<juce::TopLevelWindow*> (open.getModalComponent (i));
        if (isBelow && window != nullptr)
            return window;
        isBelow = isBelow || window == &dialog;
    }
    for (int i = 0; i < juce::TopLevelWindow::getNumTopLevelWindows(); ++i)
        if (const auto* const window = juce::TopLevelWindow::getTopLevelWindow (i);
            window != &dialog && window->isOnDesktop() && ! window->isCurrentlyModal (false))
            return window;
    return nullptr;
}

} // namespace

void keepAboveOwner (const juce::TopLevelWindow& dialog)
{
    if (const auto* const owner = findOwner (dialog); owner != nullptr && dialog.isOnDesktop())
        wrenamp::platform::setOwner (dialog, *owner);
}

} // namespace mossgate::appkit
