#pragma once

#include "kit/MiniClose.h"

namespace wrenamp
{

/** A card over the whole window, which dims behind it. Its cross, Escape and a click beside the card close it. */
class CoverPage : public juce::Component
{
public:
    void mouseDown (const juce::MouseEvent&) override;
    bool keyPressed (const juce::KeyPress&) override;
    std::unique_ptr<juce::ComponentTraverser> createKeyboardFocusTraverser() override;

protected:
    CoverPage();

    void paintCard (juce::Graphics&) const;

    // Where they are is the page's to say.
    juce::Rectangle<int> card;
    MiniClose close;
};

} // namespace wrenamp
