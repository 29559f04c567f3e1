#pragma once

#include "probe/InputSimulator.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <chrono>
#include <functional>
#include <memory>
#include <vector>

namespace wrenamp::probe
{

/** Opens a processor's editor in a window and operates it with simulated mouse and keyboard events. Places are in
    pixels, relative to the top left corner of the editor. */
class WindowDriver
{
public:
    using Place = juce::Point<float>;
    using Keys = std::vector<InputSimulator::Key>;

    /** The processor must outlive this object. */
    explicit WindowDriver (juce::AudioProcessor&);
    ~WindowDriver();

    /** Asks the editor for a new size, as a host does. The editor may choose another one. */
    void resize (int width, int height);
    void show();

    /** Handles messages for this time. */
    void wait (std::chrono::duration<double>);
    /** Waits until no window opens or closes any more, the condition holds, and another 0.3 s have passed. */
    void settle (const std::function<bool()>& isIdle);

    void hover (Place);
    void click (Place, InputSimulator::Button, int count);
    void drag (Place from, Place to);
    void wheel (Place, int notches);
    void drop (Place, const juce::StringArray& files);
    void hold (const Keys&, bool down);
    void type (const juce::String&);

    /** Returns a screenshot of the editor, with everything that is in front of it. */
    juce::Image picture();
    /** Returns the window, which is as large as the editor. */
    const juce::Component& getWindow() const;

private:
    class Window;

    juce::Point<int> onDisplay (Place) const;
    bool hasFocus();

    InputSimulator simulator;
    std::unique_ptr<Window> window;
};

} // namespace wrenamp::probe
