#include "panel/editor/FocusManager.h"

#include "kit/KeyControl.h"

namespace wrenamp
{
namespace
{

bool isTextField (const juce::Component* component)
{
    return dynamic_cast<const juce::TextEditor*> (component) != nullptr;
}

/** A page is a direct child of `home`. Deeper components, such as labels, may be focus containers as well. */
bool isPage (const juce::Component& component, const juce::Component& home)
{
    return component.getParentComponent() == &home && component.isKeyboardFocusContainer();
}

/** Returns whether the component is a text field, a page or part of a page: these keep the focus after a click. */
bool keepsFocus (const juce::Component* component, const juce::Component& home)
{
    for (; component != nullptr; component = component->getParentComponent())
        if (isPage (*component, home) || isTextField (component))
            return true;
    return false;
}

/** Returns the component that gets the focus after a click on a part of a page. */
juce::Component* focusableParentOf (juce::Component& clicked)
{
    auto* taker = clicked.getMouseClickGrabsKeyboardFocus() ? &clicked : clicked.getParentComponent();
    while (! taker->getWantsKeyboardFocus())
        taker = taker->getParentComponent();
    return taker;
}

/** While a snapshot is dragged, its image has the focus, so that Escape cancels the drag. */
bool isDragImage (const juce::Component& component)
{
    return component.isAlwaysOnTop()
           && dynamic_cast<const juce::DragAndDropContainer*> (component.getParentComponent()) != nullptr;
}

/** Menus don't count: they never take the focus. A dialog that is just opening may not have it yet, and would lose it
    if another component grabbed it now. */
bool isDialogOpen()
{
    return dynamic_cast<juce::TopLevelWindow*> (juce::Component::getCurrentlyModalComponent()) != nullptr;
}

} // namespace

FocusManager::FocusManager (juce::Component& component) : home (component)
{
    home.addMouseListener (this, true);
    home.addKeyListener (this);
    juce::Desktop::getInstance().addFocusChangeListener (this);
}

FocusManager::~FocusManager()
{
    juce::Desktop::getInstance().removeFocusChangeListener (this);
    home.removeKeyListener (this);
    home.removeMouseListener (this);
}

juce::Component& FocusManager::pageOrHome() const
{
    for (int i = home.getNumChildComponents(); --i >= 0;)
        if (auto* const page = home.getChildComponent (i); page->isVisible() && isPage (*page, home))
            return *page;
    return home;
}

void FocusManager::passFocusToPage() const
{
    if (auto& page = pageOrHome(); &page != &home)
        page.grabKeyboardFocus();
}

juce::Component& FocusManager::focusTarget() const
{
    auto& container = pageOrHome();
    auto* const chosen = choice.component.getComponent();
    return container.isParentOf (chosen) && chosen->isShowing() && chosen->isEnabled() ? *chosen : container;
}

void FocusManager::mouseDown (const juce::MouseEvent& event)
{
    tabPressed = false;
    choice = {};
    if (keepsFocus (event.eventComponent, home))
    {
        // Remember the component even if it can't get the focus yet: when another window has just closed, no component
        // has it for a moment.
        choice.component = focusableParentOf (*event.eventComponent);
        auto* const focused = juce::Component::getCurrentlyFocusedComponent();
        if (home.isParentOf (focused) && ! isTextField (focused))
            choice.component->grabKeyboardFocus();
    }
    updateOutline (nullptr);
}

void FocusManager::mouseUp (const juce::MouseEvent& event)
{
    // The click itself may have opened a text field or a page, which then keeps the focus.
    if (! keepsFocus (event.eventComponent, home)
        && ! keepsFocus (juce::Component::getCurrentlyFocusedComponent(), home))
        pageOrHome().grabKeyboardFocus();
}

bool FocusManager::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    // Other keys don't reset it: in haste, they arrive before JUCE calls globalFocusChanged(). Alt+Tab, which some
    // desktops leave to the program, moves the focus as well, but is meant for the desktop.
    if (key.isKeyCode (juce::KeyPress::tabKey) && ! key.getModifiers().isAltDown())
        tabPressed = true;
    return false;
}

void FocusManager::globalFocusChanged (juce::Component* focused)
{
    const auto byTab = std::exchange (tabPressed, false);
    const auto* const peer = home.getPeer();
    if (peer != nullptr && peer->isFocused() && ! isDialogOpen())
    {
        // After a text field has closed, no component has the focus. In a new window, the window itself has it.
        if (focused == nullptr || focused->isParentOf (&home))
            focusTarget().grabKeyboardFocus();
        else if (focused != &home && ! home.isParentOf (focused))
            tabPressed = focused->getPeer() == peer; // keyPressed() is not called for the Tab that leads back to `home`
        else if (! mayHaveFocus (*focused, byTab))
            focusTarget().grabKeyboardFocus();
        else if (focused != choice.component)
            choice = { focused, byTab };
    }
    updateOutline (focused);
}

/** Returns false if JUCE has moved the focus there by itself. It does so when a control is clicked, when the component
    that had the focus is hidden or disabled, and when the window becomes active again. */
bool FocusManager::mayHaveFocus (const juce::Component& focused, bool byTab) const
{
    const auto& container = pageOrHome();
    const auto isInside = &focused == &container || container.isParentOf (&focused);
    return &focused == &focusTarget() || (isInside && (byTab || isTextField (&focused) || isDragImage (focused)));
}

void FocusManager::updateOutline (juce::Component* focused)
{
    const auto drawsNoOutline =
        dynamic_cast<juce::Button*> (focused) != nullptr && dynamic_cast<DrawsFocusOutline*> (focused) == nullptr;
    auto* const button = drawsNoOutline && choice.isByTab && focused == choice.component ? focused : nullptr;
    if (outlined != button)
        home.repaint();
    outlined = button;
}

void FocusManager::paintOutline (juce::Graphics& g) const
{
    if (outlined != nullptr && outlined->isShowing())
        paintFocusOutline (g, focusOutlineAround (home.getLocalArea (outlined, outlined->getLocalBounds().toFloat())));
}

} // namespace wrenamp
