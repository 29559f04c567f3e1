#pragma once

#include "kit/ShowingTimer.h"

#include <optional>

namespace wrenamp
{

/** Shows the tooltips of the window. JUCE's TooltipWindow polls the display for the pointer's position all the time, so
    it exists only while the pointer has just moved or a tooltip is visible. */
class Tooltips final : private juce::MouseListener
{
public:
    explicit Tooltips (juce::Component& editor);
    ~Tooltips() override;

private:
    void mouseEnter (const juce::MouseEvent&) override { keepOpen(); }
    void mouseMove (const juce::MouseEvent&) override { keepOpen(); }
    void keepOpen();
    void closeWhenIdle();

    /** Keeps the text of a component constant until its tooltip appears. JUCE restarts the delay whenever the text
        changes, as that of a level meter does. */
    class Window final : public juce::TooltipWindow
    {
    public:
        using TooltipWindow::TooltipWindow;
        juce::String getTipFor (juce::Component&) override;
        void pointerMoved() noexcept { pendingComponent = nullptr; }

    private:
        const juce::Component* pendingComponent = nullptr;
        juce::String pendingText; // returned until the tooltip appears, even if the component changes its text
    };

    juce::Component& area;
    std::optional<Window> window;
    juce::uint32 lastMoveMs = 0;
    ShowingTimer timer { area, 1, [this] { closeWhenIdle(); } };
};

} // namespace wrenamp
