#pragma once

#include "kit/ShowingTimer.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** Counts with the press, not the release, and flashes with each tap. */
class TapButton final : public juce::Button
{
public:
    TapButton();

    int preferredWidth() const;
    void paintButton (juce::Graphics&, bool hovered, bool down) override;
    void mouseDown (const juce::MouseEvent&) override;
    void clicked() override;

private:
    void fade();

    float flash = 0.0f;
    ShowingTimer timer { *this, 30, [this] { fade(); } };
};

} // namespace wrenamp
