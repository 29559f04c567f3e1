#pragma once

#include "kit/KeyControl.h"

/** Small buttons on the amplifier panel. They act on mouse-down and pass right-clicks on to their parent. */
namespace wrenamp::tags
{

class PanelTag : public juce::Button
{
public:
    void mouseDown (const juce::MouseEvent&) override;

protected:
    explicit PanelTag (const juce::String& title);
};

/** Shows the name of the current view and opens the menu of views. */
class PageTag final : public PanelTag
{
public:
    PageTag();
    void setCaption (const juce::String&);
    int preferredWidth() const;
    void paintButton (juce::Graphics&, bool hovered, bool down) override;
};

/** Enlarges the view to fill the whole block, and back. */
class ExpandTag final : public PanelTag
{
public:
    ExpandTag();
    void paintButton (juce::Graphics&, bool hovered, bool down) override;
};

/** Switches the wave view between magnitudes and the full waveform. */
class HalfTag final : public PanelTag
{
public:
    HalfTag();
    void paintButton (juce::Graphics&, bool hovered, bool down) override;
};

/** Switches the gain dial between a mix of two captures and steps from one to the next. */
class SmoothTag final : public KeyControl<PanelTag>
{
public:
    SmoothTag();
    static int preferredWidth();
    void paintButton (juce::Graphics&, bool hovered, bool down) override;

private:
    void moveByKeys (int steps) override;
};

} // namespace wrenamp::tags
