#pragma once

#include "probe/InputSimulator.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <chrono>
#include <functional>
#include <memory>
#include <vector>

namespace wrenamp::probe
{

/** Opens a processor's editor in a window and operates it with simulated mouse and keyboard events. Positions are in
    pixels, relative to the top left corner of the editor. */
class WindowDriver
{
public:
    using Position = juce::Point<float>;
    using Keys = std::vector<InputSimulator::Key>;

    /** The processor must outlive this object. */
    explicit WindowDriver (juce::AudioProcessor&);
    ~WindowDriver();

    /** Asks the editor for a new size, as a host does. The editor may choose another one. */
    void resize (int width, int height);
    void show();

    /** Runs the message loop for this time. */
    void wait (std::chrono::duration<double>);
    /** Waits until `isIdle` has been true for 0.3 s, in which no window opened or closed. */
    void settle (const std::function<bool()>& isIdle);

    void hover (Position);
    void click (Position, InputSimulator::Button, int count);
    void drag (Position from, Position to);
    void wheel (Position, int notches);
    void drop (Position, const juce::StringArray& files);
    /** Presses or releases several keys. */
    void setKeys (const Keys&, bool areDown);
    void type (const juce::String&);

    /** Returns a screenshot of the editor, with everything that is in front of it. */
    juce::Image takeScreenshot();
    /** Returns the window, which is as large as the editor. */
    const juce::Component& getWindow() const;

private:
    class Window;

    juce::Point<int> toDisplay (Position) const;
    bool ensureFocus();

    InputSimulator simulator;
    std::unique_ptr<Window> window;
};

} // namespace wrenamp::probe
