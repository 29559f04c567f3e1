#pragma once

#include "probe/DisplayHand.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <chrono>
#include <functional>
#include <memory>
#include <vector>

namespace wrenamp::probe
{

/** Opens a processor's editor in a bare window and works in it with pointer and keys, as a player would.

    Places are pixels from the editor's top left corner, as the display shows it.
*/
class WindowDriver
{
public:
    using Place = juce::Point<float>;
    using Keys = std::vector<DisplayHand::Key>;

    /** The processor outlives the window. */
    explicit WindowDriver (juce::AudioProcessor&);
    ~WindowDriver();

    /** As a host does it: the editor may settle for another size. */
    void resize (int width, int height);
    void show();

    /** Messages are served while time passes. */
    void wait (std::chrono::duration<double>);
    /** Waits until no window opens or closes any more, the condition holds, and another 0.3 s have passed. */
    void settle (const std::function<bool()>& isIdle);

    void hover (Place);
    void click (Place, DisplayHand::Button, int count);
    void drag (Place from, Place to);
    void wheel (Place, int notches);
    void drop (Place, const juce::StringArray& files);
    void hold (const Keys&, bool down);
    void type (const juce::String&);

    /** The editor's area of the display, with all that lies over it. */
    juce::Image picture();
    /** What was opened: the editor's frame, which is just as large. */
    const juce::Component& getWindow() const;

private:
    class Window;

    juce::Point<int> onDisplay (Place) const;
    bool hasFocus();

    DisplayHand hand;
    std::unique_ptr<Window> window;
};

} // namespace wrenamp::probe
