#pragma once

#include "panel/scope/DeviceScope.h"

#include <functional>

namespace wrenamp
{

/** One scope over the whole screen, until a click or the Escape key. */
class ScopeTheater final : public juce::Component
{
public:
    /** Shows what the other scope shows. The hook is called when the player has had enough, and may delete this. */
    ScopeTheater (AmpProcessor&, EqResponse&, const DeviceScope& original, std::function<void()> onClose);
    ~ScopeTheater() override;

    /** In front of everything. */
    void open();

    void paint (juce::Graphics&) override;
    void resized() override;
    // At the release: had the window gone under a held button, the next click would be lost.
    void mouseUp (const juce::MouseEvent&) override { close(); }
    bool keyPressed (const juce::KeyPress&) override;

    DeviceScope scope;

private:
    void close();

    const std::function<void()> onClose;
};

} // namespace wrenamp
