#include "panel/editor/WindowSizer.h"

#include "kit/DialogBounds.h"
#include "kit/WhileAlive.h"
#include "platform/WindowSystem.h"

#include <algorithm>
#include <utility>

namespace wrenamp
{
namespace
{

/** Returns true if the sizes differ at most by JUCE's notification bar, which may have appeared or disappeared. */
bool isAlike (juce::Point<int> a, juce::Point<int> b)
{
    return a.x == b.x && std::abs (a.y - b.y) <= 30;
}

} // namespace

void WindowSizer::open (const WindowShape& content)
{
    editor.setConstrainer (&aspectRange);
    editor.setResizable (true, true);
    setShape (content);
    shift = 0;
    if (const auto* const display = juce::Desktop::getInstance().getDisplays().getPrimaryDisplay())
    {
        const auto largest = shape.sizeForArea ({ display->userArea.getWidth(), display->userArea.getHeight() });
        layout.scale = std::min (1.0f, static_cast<float> (largest.y) / static_cast<float> (shape.height));
    }
    setSize (shape.sizeOf (layout), {}); // the window does not exist yet
}

void WindowSizer::contentChanged (const WindowShape& content)
{
    setShape (content);
    if (fillsScreen)
        return fillScreen();
    // Some desktops would take a maximised window out of that state if it requested another size.
    if (shape.fills (layout) || layout.hasFreeMargins() || platform::isMaximised (*editor.getTopLevelComponent()))
        return editor.resized(); // keeps the size, and lays out the new content

    const auto size = shape.sizeOf (layout);
    const auto room = roomOnScreen();
    const auto isTooHigh = size.y > layout.window.y && size.y > room.y - WindowShape::titleBar;
    if (room.x > 0 && (size.x > room.x || isTooHigh))
        return zoomTo (layout.scale); // as far as the screen allows
    setSizeOnScreen (size);
}

void WindowSizer::fitToContent (const WindowShape& content)
{
    setShape (content);
    setSizeOnScreen (shape.sizeOf (layout));
}

void WindowSizer::setShape (const WindowShape& content)
{
    shift += content.contentWidth / 2 - shape.contentWidth / 2; // the next start shows this content in the same middle
    shape = content;
    aspectRange.setShape (shape);
}

void WindowSizer::zoomTo (double factor)
{
    restoreBounds = {}; // a zoomed window does not count as filling the screen, even if it nearly does
    setSizeOnScreen (shape.zoomed (factor, layout.contentWidth, roomOnScreen()));
}

// Full screen: the editor is as large as the screen allows, but its window is an ordinary one

void WindowSizer::fitToScreen()
{
    if (availableArea().isEmpty())
        return;

    if (! isFittedToScreen())
    {
        restoreBounds = editor.getBounds();
        return fillScreen();
    }
    const auto before = std::exchange (restoreBounds, {});
    setSizeInMiddle (shape.restoredSize ({ before.getWidth(), before.getHeight() }, roomOnScreen()));
}

bool WindowSizer::isFittedToScreen() const
{
    const auto target = fullSize();
    constexpr auto tolerance = mossgate::appkit::largestDesktopPanel; // not every desktop lets windows cover its panels
    return ! restoreBounds.isEmpty() && std::abs (editor.getWidth() - target.x) <= tolerance
           && std::abs (editor.getHeight() - target.y) <= tolerance;
}

juce::Point<int> WindowSizer::fullSize() const
{
    // Leave some of the screen free, even while JUCE shows its notification bar: under GNOME, a window that covers the
    // whole screen could not be made smaller again.
    return shape.sizeForArea ({ roomOnScreen().x, availableArea().getHeight() - editor.getY() });
}

void WindowSizer::moved()
{
    const auto fillAgain = [this]
    {
        if (fillsScreen)
            fillScreen();
    };
    // JUCE's notification bar has appeared or disappeared above the editor. Resize asynchronously: the window has not
    // reached its own new size yet.
    if (fillsScreen)
        juce::MessageManager::callAsync (whileAlive (editor, fillAgain));
}

// Sizes that the desktop sets

void WindowSizer::resized()
{
    const auto before = std::exchange (layout, shape.layoutIn ({ editor.getWidth(), editor.getHeight() }));
    if (! isOwnSize && layout.window != before.window)
        desktopHasResized (before);
    fillsScreen = isFittedToScreen();
}

/** The desktop maximises or tiles the window, and restores its normal size later. If the content has grown in between,
    it needs more room then. */
void WindowSizer::desktopHasResized (const WindowLayout& before)
{
    // When a maximised window requests another size, the desktop sets the same one again.
    if (isAlike (layout.window, tiledSize))
        return;

    if (isAlike (layout.window, normalSize))
    {
        // Asynchronously: the window has not reached its own new size yet.
        const auto makeRoom = [this, outgrown = normalSize]
        { setSizeOnScreen (shape.restoredSize (outgrown, roomOnScreen())); };
        if (layout.hasFreeMargins())
            juce::MessageManager::callAsync (whileAlive (editor, makeRoom));
        tiledSize = normalSize = {};
        return;
    }

    tiledSize = layout.window;
    if (! before.hasFreeMargins())
        normalSize = before.window;
}

// The screen

juce::Rectangle<int> WindowSizer::availableArea() const
{
    if (! screenArea.isEmpty())
        return screenArea;
    const auto centre = editor.getTopLevelComponent()->getScreenBounds().getCentre();
    const auto* const display = juce::Desktop::getInstance().getDisplays().getDisplayForPoint (centre);
    return display != nullptr ? display->userArea : juce::Rectangle<int>();
}

juce::Point<int> WindowSizer::frameSize() const
{
    // Measure the editor's offset in its window: JUCE may show a notification bar below the title bar. The window's own
    // size is not up to date while the window follows a new size of the editor.
    const auto [border, above] = editor.getTopLevelComponent()->getLocalPoint (&editor, juce::Point<int>());
    return { 2 * border, above + border };
}

juce::Point<int> WindowSizer::roomOnScreen() const
{
    const auto area = availableArea();
    const auto frame = frameSize();
    return { area.getWidth() - frame.x, area.getHeight() - std::max (frame.y - WindowShape::titleBar, 0) };
}

void WindowSizer::setSizeOnScreen (Size size)
{
    // The buttons for snapshots and presets are in the middle of the header. Keep them in place: a sound with other
    // pedals changes the width, and the next click at the same position would hit another button.
    const auto window = editor.getTopLevelComponent()->getBounds();
    setSize (size, { window.getCentreX() - (size + frameSize()).x / 2, window.getY() });
}

void WindowSizer::setSizeInMiddle (Size size)
{
    setSize (size, availableArea().getCentre() - (size + frameSize()) / 2);
    editor.resized(); // setSize() skips it when the size stays the same, but the content may have changed
}

void WindowSizer::setSize (Size size, juce::Point<int> position)
{
    const juce::ScopedValueSetter<bool> ours (isOwnSize, true);
    auto* const window = dynamic_cast<juce::ResizableWindow*> (editor.getTopLevelComponent());
    const auto area = availableArea();
    if (window == nullptr || area.isEmpty())
        return editor.setSize (size.x, size.y);

    // If the window is larger than the screen, show its top left corner: the title bar is needed to move and close it.
    const auto [width, height] = size + frameSize();
    const auto x = std::max (area.getX(), std::min (position.x, area.getRight() - width));
    const auto y = std::max (area.getY(), std::min (position.y, area.getBottom() - height));
    shift += x - window->getX();

    // Move and resize in one step. Between two steps, the pointer would be above another button and highlight it.
    window->setBounds (x, y, width, height);
}

} // namespace wrenamp
