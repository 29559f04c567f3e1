#pragma once

#include "tables/Palette.h"

#include <juce_gui_basics/juce_gui_basics.h>

namespace wrenamp
{

/** The small cross that closes a panel or removes a row. */
class MiniClose final : public juce::Button
{
public:
    MiniClose();

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;
    void mouseDown (const juce::MouseEvent&) override;

    juce::Colour colour = theme::txDim;
};

} // namespace wrenamp
