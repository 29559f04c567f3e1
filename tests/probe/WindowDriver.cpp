#include "probe/WindowDriver.h"

#if __has_include(<juce_events/native/juce_EventLoopInternal_linux.h>)
#include <juce_events/native/juce_EventLoopInternal_linux.h>
#else
#include <juce_events/native/juce_linux_EventLoopInternal.h>
#endif

#include <thread>

namespace wrenamp::probe
{

using namespace std::chrono_literals;

/** A window that contains only the editor and always has the same size. */
class WindowDriver::Window final : public juce::Component
{
public:
    explicit Window (juce::AudioProcessor& processor) : editor (processor.createEditorIfNeeded())
    {
        if (editor == nullptr)
            editor = std::make_unique<juce::GenericAudioProcessorEditor> (processor);
        addAndMakeVisible (*editor);
        childBoundsChanged (editor.get());
    }

    ~Window() override { editor->processor.editorBeingDeleted (editor.get()); }

    void childBoundsChanged (juce::Component* child) override
    {
        if (child == editor.get())
            setSize (editor->getWidth(), editor->getHeight());
    }

    std::unique_ptr<juce::AudioProcessorEditor> editor;
};

WindowDriver::WindowDriver (juce::AudioProcessor& processor) : window (std::make_unique<Window> (processor))
{
    // The pause after each step is longer, so that the clicks of two steps never count as a double click.
    juce::MouseEvent::setDoubleClickTimeout (250);
}

WindowDriver::~WindowDriver() = default;

void WindowDriver::resize (int width, int height)
{
    window->editor->setBoundsConstrained ({ width, height });
}

void WindowDriver::show()
{
    window->setVisible (true);
    window->addToDesktop (0);
}

void WindowDriver::wait (std::chrono::duration<double> time)
{
    const auto start = std::chrono::steady_clock::now();
    do
    {
        // Call all callbacks, even if no data is waiting. JUCE may have read events from the X11 connection while it
        // waited for a reply, and would handle them only when the next event arrives.
        for (const auto source : juce::LinuxEventLoopInternal::getRegisteredFds())
            juce::LinuxEventLoopInternal::invokeEventLoopCallbackForFd (source);
        std::this_thread::sleep_for (1ms);
    } while (std::chrono::steady_clock::now() - start < time);
}

void WindowDriver::settle (const std::function<bool()>& isIdle)
{
    auto idleSince = std::chrono::steady_clock::now();
    for (auto numWindows = 0; std::chrono::steady_clock::now() - idleSince < 300ms; wait (5ms))
    {
        // Start again when a window has opened: a new menu ignores clicks for a quarter of a second.
        const auto previousNumWindows = std::exchange (numWindows, juce::Desktop::getInstance().getNumComponents());
        if (! ensureFocus() || numWindows != previousNumWindows || ! isIdle())
            idleSince = std::chrono::steady_clock::now();
    }
}

void WindowDriver::hover (Position position)
{
    simulator.moveTo (toDisplay (position));
    wait (10ms);
}

void WindowDriver::click (Position position, InputSimulator::Button button, int count)
{
    hover (position);
    for (int i = 0; i < 2 * count; ++i)
    {
        simulator.set (button, i % 2 == 0);
        wait (10ms);
    }
}

void WindowDriver::drag (Position from, Position to)
{
    hover (from);
    simulator.set (InputSimulator::left, true);
    wait (10ms);

    // Relative movements, because some controls move the pointer elsewhere while they are dragged.
    const auto distance = toDisplay (to) - toDisplay (from);
    const auto steps = 1 + distance.getDistanceFromOrigin() / 4;
    for (int i = 1; i <= steps; ++i)
    {
        simulator.moveBy (distance * i / steps - distance * (i - 1) / steps);
        wait (1ms);
    }
    simulator.set (InputSimulator::left, false);
}

void WindowDriver::wheel (Position position, int notches)
{
    for (int i = 0; i < std::abs (notches); ++i)
        click (position, notches > 0 ? InputSimulator::wheelUp : InputSimulator::wheelDown, 1);
}

void WindowDriver::drop (Position position, const juce::StringArray& files)
{
    const auto target = toDisplay (position);
    const auto* component = juce::Desktop::getInstance().findComponentAt (target);
    if (component == nullptr)
        return;

    juce::ComponentPeer::DragInfo drag;
    drag.files = files;
    drag.position = component->getTopLevelComponent()->getLocalPoint (nullptr, target);

    // When no component accepts the files, end this drag. Otherwise, JUCE would not look for a target in the next drag.
    auto& peer = *component->getPeer();
    if (peer.handleDragMove (drag))
        peer.handleDragDrop (drag);
    else
        peer.handleDragExit (drag);
}

void WindowDriver::setKeys (const Keys& keys, bool areDown)
{
    for (const auto key : keys)
    {
        simulator.set (key, areDown);
        wait (5ms);
    }
}

void WindowDriver::type (const juce::String& text)
{
    for (const auto letter : text)
    {
        simulator.tap (InputSimulator::keyOf (letter));
        wait (5ms);
    }
}

juce::Image WindowDriver::takeScreenshot()
{
    return simulator.takeScreenshot (window->getScreenBounds());
}

const juce::Component& WindowDriver::getWindow() const
{
    return *window;
}

juce::Point<int> WindowDriver::toDisplay (Position position) const
{
    return window->localPointToGlobal (position).roundToInt();
}

/** Returns true when one of our windows has the keyboard focus. Otherwise gives the focus to the main window: without a
    window manager, nothing else does so after a window has opened or closed. */
bool WindowDriver::ensureFocus()
{
    for (int i = 0; i < juce::ComponentPeer::getNumPeers(); ++i)
        if (juce::ComponentPeer::getPeer (i)->isFocused())
            return true;
    window->getPeer()->grabFocus();
    return false;
}

} // namespace wrenamp::probe
