#pragma once

#include "kit/KeyControl.h"

/** The amplifier panel's own small buttons. They act on the press, and leave right-clicks to the panel. */
namespace wrenamp::tags
{

class PanelTag : public juce::Button
{
public:
    void mouseDown (const juce::MouseEvent&) override;

protected:
    explicit PanelTag (const juce::String& title);
};

/** Names the view that is open; a press opens the menu of views. */
class PageTag final : public PanelTag
{
public:
    PageTag();
    void setCaption (const juce::String&);
    int preferredWidth() const;
    void paintButton (juce::Graphics&, bool hovered, bool down) override;
};

/** Enlarges the view over the whole block; on while it is. */
class ExpandTag final : public PanelTag
{
public:
    ExpandTag();
    void paintButton (juce::Graphics&, bool hovered, bool down) override;
};

/** Shows half of the waves, or both halves. */
class HalfTag final : public PanelTag
{
public:
    HalfTag();
    void paintButton (juce::Graphics&, bool hovered, bool down) override;
};

/** Whether the dial glides between two captures or lands on one. */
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
