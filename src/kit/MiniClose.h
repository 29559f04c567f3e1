#pragma once

#include "kit/LeftClickButton.h"
#include "tables/Palette.h"

namespace wrenamp
{

/** The small cross that closes a panel or removes a row. */
class MiniClose final : public LeftClickButton
{
public:
    MiniClose();

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;
    void mouseDown (const juce::MouseEvent&) override;

    juce::Colour colour = theme::txDim;
};

} // namespace wrenamp
