#pragma once

#include "kit/ShowingTimer.h"

#include <optional>

namespace wrenamp
{

/** Tells what the pointer rests on. The framework's window asks the display for the pointer's place all the time, so it
    is only there for as long as it can have something to tell. */
class Tooltips final : private juce::MouseListener
{
public:
    explicit Tooltips (juce::Component& editor);
    ~Tooltips() override;

private:
    void mouseEnter (const juce::MouseEvent&) override { follow(); }
    void mouseMove (const juce::MouseEvent&) override { follow(); }
    void follow();
    void rest();

    /** A text that changes while the pointer rests, such as a level, would have the framework wait anew each time. */
    class Window final : public juce::TooltipWindow
    {
    public:
        using TooltipWindow::TooltipWindow;
        juce::String getTipFor (juce::Component&) override;
        void pointerMoved() noexcept { awaitedFor = nullptr; }

    private:
        const juce::Component* awaitedFor = nullptr;
        juce::String awaited; // stands for whatever the component says until the tooltip appears
    };

    juce::Component& area;
    std::optional<Window> window;
    juce::uint32 lastMoveMs = 0;
    ShowingTimer timer { area, 1, [this] { rest(); } };
};

} // namespace wrenamp
