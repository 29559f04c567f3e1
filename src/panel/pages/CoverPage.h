#pragma once

#include "kit/MiniClose.h"

namespace wrenamp
{

/** Base class of pages that appear as a card over the dimmed window. The close button, Escape and a click outside the
    card close the page. */
class CoverPage : public juce::Component
{
public:
    void mouseDown (const juce::MouseEvent&) override;
    bool keyPressed (const juce::KeyPress&) override;
    std::unique_ptr<juce::ComponentTraverser> createKeyboardFocusTraverser() override;

protected:
    CoverPage();

    void paintCard (juce::Graphics&) const;

    // Subclasses set the bounds of both.
    juce::Rectangle<int> card;
    MiniClose close;
};

} // namespace wrenamp
