#pragma once

#include "panel/status/Selector.h"

namespace wrenamp
{

class AmpProcessor;

/** Plays recorded riffs through the amplifier, to try it without a guitar. */
class DemoStrip final : public juce::Component
{
public:
    /** Loads the first riff. */
    explicit DemoStrip (AmpProcessor&);

    /** Starts the riff from its beginning, or stops it. */
    void toggle();

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent&) override;

private:
    juce::Rectangle<int> button() const { return getLocalBounds().reduced (0, 2).removeFromLeft (46); }

    AmpProcessor& processor;
    Selector selector;
    bool isLoaded = false; // whether the selected riff is loaded
};

} // namespace wrenamp
