#pragma once

#include "panel/scope/DeviceScope.h"

#include <functional>

namespace wrenamp
{

/** Shows one scope in full screen until a click or the Escape key. */
class ScopeTheater final : public juce::Component
{
public:
    /** Shows the view of `original`. A click or the Escape key calls `onClose`, which may delete this object. */
    ScopeTheater (AmpProcessor&, EqResponse&, const DeviceScope& original, std::function<void()> onClose);
    ~ScopeTheater() override;

    /** Opens the window in full screen. */
    void open();

    void paint (juce::Graphics&) override;
    void resized() override;
    // Close on release: if the window closed while the button is held, the next click would be lost.
    void mouseUp (const juce::MouseEvent&) override { close(); }
    bool keyPressed (const juce::KeyPress&) override;

    DeviceScope scope;

private:
    void close();

    const std::function<void()> onClose;
};

} // namespace wrenamp
