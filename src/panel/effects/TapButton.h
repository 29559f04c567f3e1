#pragma once

#include "kit/LeftClickButton.h"
#include "kit/ShowingTimer.h"

namespace wrenamp
{

/** The TAP button. It triggers on mouse down, and flashes with each tap. */
class TapButton final : public LeftClickButton
{
public:
    TapButton();

    int preferredWidth() const;
    void paintButton (juce::Graphics&, bool hovered, bool down) override;
    void clicked() override;

private:
    void fade();

    float flash = 0.0f;
    ShowingTimer timer { *this, 30, [this] { fade(); } };
};

} // namespace wrenamp
