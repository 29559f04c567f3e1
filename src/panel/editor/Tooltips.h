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

    juce::Component& area;
    std::optional<juce::TooltipWindow> window;
    juce::uint32 lastMoveMs = 0;
    ShowingTimer timer { area, 1, [this] { rest(); } };
};

} // namespace wrenamp
